import { t } from '../../../i18n/translation.ts';
import { shownPath } from '../../engines/engineNames.ts';
import { wasNotRestored } from '../../engines/missingModels.ts';
import { messageOf } from '../../utils/errors.ts';
import { getFilenameWithExtFromPath } from '../../utils/paths.ts';
import type { ChatCore } from './ChatCore.ts';
import type { Substitute } from './ChatEngine.ts';

const NOT_HERE = "This model isn't on this computer:";

/** Lets the user download the model again, or choose another one. `goOn` is called after a download. */
export async function offerModel(core: ChatCore, path: string, goOn: () => Promise<void>): Promise<void> {
  const { waitForModel, isDownloading, findDownloadLink } = await import('../../firstrun/catalogueModels.ts');
  const link = findDownloadLink(path);
  if (!link || !(await isDownloading(link))) {
    const wish = await askForWish(core, path, link ? 'Download' : 'Choose a model');
    if (wish !== 'model') return wish?.();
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

export const aboutEngine = ({ savedEngine }: Substitute) =>
  t('This character uses the saved engine "{{name}}".', { name: savedEngine });

/** Undefined when the user wants nothing now. */
async function askForWish(
  core: ChatCore,
  path: string,
  way: string,
): Promise<'model' | (() => Promise<void>) | undefined> {
  const substitute = await core.engine.client.findSubstitute?.();
  const file = getFilenameWithExtFromPath(shownPath(path));
  const title = (await wasNotRestored(path)) ? "Models aren't part of a backup" : 'The model is missing';
  const about = substitute ? `${aboutEngine(substitute)} ` : '';
  const others = substitute?.name ? [t('Use {{name}} instead', { name: substitute.name })] : [];
  const pressed = await core.ask(title, `${about}${t(NOT_HERE)} ${file}`, ['Cancel', way, ...others]);
  if (pressed === 1) return 'model';
  return pressed === 2 ? substitute?.use : undefined;
}
