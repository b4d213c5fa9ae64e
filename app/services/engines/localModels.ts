import { phone } from '../../../phone/ports/phone.ts';
import { MODEL_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { translateError } from '../utils/alerts.ts';

/** A chat model on this device. */
export interface LocalModelEntry {
  /** A "file://" address in the models folder, or the "content://" address of a linked file. */
  path: string;
  name: string;
  /** Bytes; 0 when unknown. */
  size: number;
  preset: boolean;
}

/** The files of the models folder, then the linked ones. */
export async function getLocalModels(): Promise<LocalModelEntry[]> {
  const [files, linked] = await Promise.all([
    phone.files.list(MODEL_LOCAL_FILE_PATH_BASE),
    UserSettingsService.getSetting(UserSettingKey.LLM_CONTENT_URIS),
  ]);
  const stored = files
    .filter((file) => file.isFile)
    .map(({ path, name, size }) => ({ path: `file://${path}`, name, size, preset: false }));
  return [...stored, ...(await Promise.all(linked.map(describeLinked)))];
}

async function describeLinked(path: string): Promise<LocalModelEntry> {
  try {
    const { _display_name: name, _size: size } = await phone.VeyraNativeUtils.getContentUriMetadata(path);
    return { path, name: name || 'Not Linked.gguf', size: size ?? 0, preset: false };
  } catch (error) {
    return { path, name: t('[broken link] - {{error}}', { error: translateError(error) }), size: 0, preset: false };
  }
}
