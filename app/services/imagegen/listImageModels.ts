import { phone } from '../../../phone/ports/phone.ts';
import { SD_MODELS, SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { modelFolder, SD_FOLDER } from './imageModelFolder.ts';
import { adaptToPlatform } from './modelSources.ts';

const ONLINE_TYPES = [SDBaseType.SD_VEYRACLOUD, SDBaseType.SD_WEBUI];

/**
 * The user's own models, then the built-in list, with their pictures. `downloaded` is true if a model can be used now.
 */
export async function listImageModels(): Promise<SDModel[]> {
  const [own, folders] = await Promise.all([
    UserSettingsService.getSetting(UserSettingKey.SD_SAVED_MODELS),
    listFolders(),
  ]);
  return Promise.all(
    [...own, ...SD_MODELS.map(adaptToPlatform)].map(async (model) => {
      const isInstalled = folders.has(model.id);
      const image = (isInstalled && (await findPicture(model.id))) || model.image || iconOf(model);
      return { ...model, image, downloaded: isInstalled || ONLINE_TYPES.includes(model.type) };
    }),
  );
}

async function listFolders(): Promise<Set<string>> {
  if (!(await phone.files.exists(SD_FOLDER))) return new Set();
  return new Set((await phone.files.list(SD_FOLDER)).filter(({ isFolder }) => isFolder).map(({ name }) => name));
}

/** The latest picture of the model, or the one that it came with. */
async function findPicture(id: string): Promise<{ uri: string } | undefined> {
  for (const ending of ['jpg', 'png']) {
    const path = `${modelFolder(id)}/image.${ending}`;
    if (await phone.files.exists(path)) return { uri: `file://${path}` };
  }
  return undefined;
}

const iconOf = ({ type }: SDModel) => (type === SDBaseType.SD_WEBUI ? 'engines/webui.webp' : 'apps/sd/icon.webp');
