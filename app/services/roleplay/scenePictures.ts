import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { getExtension } from '../utils/paths.ts';

export const DEFAULT_BACKGROUND = 'default_character_bg.jpg';
/** Among the app's own pictures, those of its templates. */
export const TEMPLATE_PICTURES = 'scenes/';

const STORED = `file://${DOCUMENTS}/`;

/** Of a stored picture. */
export const pictureAddress = (path: string | null): string | null => (path ? STORED + path : null);

/** A stored scene as screens hold it: with the addresses of its pictures. */
export const withAddresses = <Scene extends RoleplayScene>(scene: Scene): Scene => ({
  ...scene,
  image: pictureAddress(scene.image),
  backgroundImage: pictureAddress(scene.backgroundImage) ?? DEFAULT_BACKGROUND,
  chatBackgroundImage: pictureAddress(scene.chatBackgroundImage) ?? DEFAULT_BACKGROUND,
});

const FILE_NAMES = {
  image: 'sceneImg',
  backgroundImage: 'sceneBgImg',
  chatBackgroundImage: 'sceneChatBgImg',
} as const;

export type ScenePicture = keyof typeof FILE_NAMES;

/** The picture's path below the documents, where it is copied to unless it lies there. Null for one that stands in. */
export async function storePicture(address: string | null, picture: ScenePicture): Promise<string | null> {
  const isTemplates = address?.startsWith(TEMPLATE_PICTURES);
  if (!address || !(isTemplates || address.startsWith('file://'))) return null;
  if (address.startsWith(STORED)) return address.slice(STORED.length);
  const ending = getExtension(address);
  const name = `@sc_${crypto.randomUUID()}-${FILE_NAMES[picture]}.${/^[a-z\d]+$/i.test(ending) ? ending : 'jpg'}`;
  const path = `${USER_CHARACTER_LOCAL_FILE_FOLDER}/${name}`;
  if (isTemplates) await phone.files.copyAsset(address, `${DOCUMENTS}/${path}`);
  else await phone.files.copy(address, `${DOCUMENTS}/${path}`);
  return path;
}
