import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import { messageOf } from '../../utils/errors.ts';
import { getFilenameWithExtFromPath } from '../../utils/paths.ts';
import type { ChatCore } from './ChatCore.ts';

const NOT_HERE = "This model isn't on this computer:";

/** Also for a linked file outside the app's folders. */
export const isModelThere = (path: string) =>
  phone.files.readBytes(path, 1).then(
    () => true,
    () => false,
  );

/** After a restore: lets the user download the model again, or choose another one. `goOn` is called after a download. */
export async function offerModel(core: ChatCore, path: string, goOn: () => Promise<void>): Promise<void> {
  const { waitForModel, isDownloading, findDownloadLink } = await import('../../firstrun/catalogueModels.ts');
  const link = findDownloadLink(path);
  if (!link || !(await isDownloading(link))) {
    const text = `${t(NOT_HERE)} ${getFilenameWithExtFromPath(path)}`;
    const choice = link ? 'Download' : 'Choose a model';
    if ((await core.ask("Models aren't part of a backup", text, ['Cancel', choice])) !== 1) return;
  }
  if (!link) return core.request({ kind: 'replace', screen: 'InferenceSettingsScreen' });
  core.set({ engineError: null, isDownloading: true, loadProgress: 0 });
  try {
    await waitForModel(link, (loadProgress) => core.set({ loadProgress }));
  } catch (error) {
    console.warn('The model was not downloaded:', messageOf(error));
    core.set({ engineError: NOT_HERE });
    return;
  } finally {
    core.set({ isDownloading: false, loadProgress: 0 });
  }
  if (!core.isClosed) await goOn();
}
