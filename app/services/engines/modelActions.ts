import type { PickedFile } from '../../../phone/ports/documents.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, MODEL_LOCAL_FILE_PATH_BASE, MODEL_VISION_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import { findPromptFormat } from '../chat/prompts/bestPromptFormat.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { isConfirmed, translateError } from '../utils/alerts.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import { shareOrSaveFile } from '../utils/savedFiles.ts';
import type { EngineSettings } from './EngineSettings.ts';
import { checkGguf, copyInto, isSameFile } from './modelFiles.ts';

const { LLM_CONTENT_URIS } = UserSettingKey;
const NPU_LIBRARY = `${APP_DATA_PATH}/executorch/libQnnHtp.so`;

/** Otherwise the key of a server would stay in the settings, and in backups, after the user has deleted that. */
const NO_SERVER = { apiKey: null, apiModel: null, openAIExtraJson: undefined };

/** A picked file that can't be used. `title` is that of the alert. */
class UnusableFile extends Error {
  constructor(
    readonly title: string,
    message: string,
  ) {
    super(message);
  }
}

/** `internal` copies the file into the app's storage. Otherwise it is only linked. */
export async function pickLocalModel(settings: EngineSettings, internal: boolean): Promise<void> {
  await pick(settings, ['.gguf', '.pte', '.litertlm'], async (file) => {
    await checkModel(file, internal);
    const path = internal ? await copyModel(settings, MODEL_LOCAL_FILE_PATH_BASE, file) : file.uri;
    if (!internal) await phone.VeyraNativeUtils.takePersistableUriPermission(file.uri);
    await selectLocalModel(settings, path);
  });
}

export async function pickVisionModel(settings: EngineSettings): Promise<void> {
  await pick(settings, ['.gguf'], async (file) => {
    if (!/\.gguf$/i.test(file.name)) {
      throw new UnusableFile('Invalid File', `Selected file is not a valid GGUF model: ${file.uri}`);
    }
    await checkGguf(file);
    await selectVisionModel(settings, await copyModel(settings, MODEL_VISION_LOCAL_FILE_PATH_BASE, file));
  });
}

async function pick(settings: EngineSettings, types: string[], use: (file: PickedFile) => Promise<void>) {
  try {
    const { files } = await phone.documents.pick({ types, copy: false });
    const [file] = files;
    if (!file) return;
    await use(file);
    await UserSettingsService.changeEnabledApps((apps) =>
      apps.includes('InferenceSettingsScreen') ? apps : [...apps, 'InferenceSettingsScreen'],
    );
    await settings.loadMyModels();
  } catch (error) {
    if (error instanceof UnusableFile) settings.alert(error.title, error.message);
    else settings.alert('Error', t('Error selecting model: {{error}}', { error: translateError(error) }));
  }
}

async function checkModel(file: PickedFile, internal: boolean): Promise<void> {
  const kind = /\.(gguf|pte|litertlm)$/i.exec(file.name)?.[1]?.toLowerCase();
  if (!kind) {
    const said = t('Selected file is not a valid GGUF, PTE, or LiteRTLM model: {{file}}', {
      file: JSON.stringify(file),
    });
    throw new UnusableFile('Invalid File', said);
  }
  if (kind === 'gguf') return checkGguf(file);
  if (!internal) throw new UnusableFile('Invalid Option', 'PTE or LiteRT-LM models cannot be loaded from SD Card.');
  if (kind === 'pte') await checkChip(file.name);
}

/** A PTE model runs only on the processors that its file name lists. */
async function checkChip(name: string): Promise<void> {
  if (!(await phone.files.exists(NPU_LIBRARY))) {
    throw new Error('Please install the Executorch mini-app before importing PTE models.');
  }
  const chips = await phone.StableDiffusion.sdQnnGetSocs(NPU_LIBRARY);
  if (!chips.length) throw new Error("This phone can't run PTE models. Pick a GGUF model.");
  if (chips.some((chip) => name.includes(chip))) return;
  const advice =
    'Your selected PTE model is not compiled for your CPU. Pick a PTE file that is compiled for SOCs: {{chips}}';
  throw new UnusableFile('Invalid File', t(advice, { chips: JSON.stringify(chips) }));
}

async function copyModel({ state }: EngineSettings, folder: string, file: PickedFile): Promise<string> {
  state.setState({ copying: 0 });
  try {
    return await copyInto(folder, file, (copying) => state.setState({ copying }));
  } finally {
    state.setState({ copying: null });
  }
}

export async function selectLocalModel(settings: EngineSettings, path: string): Promise<void> {
  if (path.startsWith('content://')) await rememberLink(path);
  const { current } = settings.now;
  const promptSettings = await findPromptFormat(path, path, current.promptSettings);
  await settings.updateInferenceSettings({
    ...current,
    ...NO_SERVER,
    type: 'local',
    modelPath: path,
    promptSettings,
  });
}

async function rememberLink(uri: string): Promise<void> {
  const linked = await UserSettingsService.getSetting(LLM_CONTENT_URIS);
  if (!linked.includes(uri)) await UserSettingsService.saveSetting(LLM_CONTENT_URIS, [...linked, uri]);
}

/**
 * `path`: a file, "mobilevlm" for descriptions by that mini-app, or "none". True when the mini-app isn't there and the
 * user wants to see it.
 */
export async function selectVisionModel(settings: EngineSettings, path: string): Promise<boolean> {
  const visionModelPath = path === 'none' ? null : path;
  await settings.updateInferenceSettings({ ...settings.now.current, visionModelPath });
  if (path !== 'mobilevlm') return false;
  const apps = await UserSettingsService.getEnabledApps();
  if (apps.includes('MobileVLMAppScreen')) return false;
  return isConfirmed(
    'Warning',
    'MobileVLM is not enabled. To use this vision model, please install the MobileVLM app in Veyra.',
    { text: 'Go to App' },
    undefined,
    t('OK'),
  );
}

/** For a linked model, only the link is removed. */
export async function deleteLocalModelByPath(settings: EngineSettings, path: string): Promise<void> {
  try {
    if (path.startsWith('content://')) await unlink(settings, path);
    else if (!(await deleteFile(settings, path))) return;
    await settings.loadMyModels();
  } catch (error) {
    settings.alert('Error', t('Error deleting model: {{error}}', { error: translateError(error) }));
  }
}

async function unlink(settings: EngineSettings, uri: string): Promise<void> {
  await phone.VeyraNativeUtils.releasePersistableUriPermission(uri);
  const linked = await UserSettingsService.getSetting(LLM_CONTENT_URIS);
  await UserSettingsService.saveSetting(
    LLM_CONTENT_URIS,
    linked.filter((other) => other !== uri),
  );
  settings.alert(
    'Success',
    'This only removes the link to the file in external storage in Veyra, this does not delete the file itself.',
  );
}

async function deleteFile(settings: EngineSettings, path: string): Promise<boolean> {
  const question = 'Are you sure you want to delete this model? Deleting preset models may destabilise the app.';
  if (!(await settings.confirmDeletion('Delete Model', question))) return false;
  await phone.files.delete(path);
  const { current } = settings.now;
  if (isSameFile(path, current.modelPath)) await settings.updateInferenceSettings({ ...current, modelPath: '' });
  if (isSameFile(path, current.visionModelPath)) {
    await settings.updateInferenceSettings({ ...settings.now.current, visionModelPath: null });
  }
  return true;
}

export async function exportLocalModel(settings: EngineSettings, path: string): Promise<void> {
  if (path.startsWith('content://')) {
    settings.alert('Linked Model', 'This file already lies outside of Veyra, where you picked it.');
    return;
  }
  await shareOrSaveFile(path.replace(/^file:\/\//, ''), getFilenameWithExtFromPath(path));
}
