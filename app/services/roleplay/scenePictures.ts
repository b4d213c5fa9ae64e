import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import type { RoleplayScene } from '../database/RoleplaySceneTable.ts';
import { getExtension } from '../utils/paths.ts';
import type { SceneEditorState } from './SceneEditorState.ts';

export const DEFAULT_BACKGROUND = 'default_character_bg.jpg';
/** Folder with the pictures of the templates. */
export const TEMPLATE_PICTURES = 'scenes/';

const STORED = `file://${DOCUMENTS}/`;

/** The address of a stored picture. */
export const pictureAddress = (path: string | null): string | null => (path ? STORED + path : null);

/** Replaces the stored paths of the pictures by their addresses, for screens. */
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

/** False for placeholders. */
const isChosen = (address: string) => address.startsWith(TEMPLATE_PICTURES) || address.startsWith('file://');

/** Without an icon of its own, a scene shows the face of its first character. */
export const shownIcon = ({
  image,
  basicMode,
  participants,
}: Pick<SceneEditorState, 'image' | 'basicMode' | 'participants'>) =>
  isChosen(image) || basicMode ? image : (participants[0]?.imageName ?? image);

export type ScenePicture = keyof typeof FILE_NAMES;

/** Stores a picture, unless it is stored already, and returns its relative path. Null for placeholder pictures. */
export async function storePicture(address: string | null, picture: ScenePicture): Promise<string | null> {
  if (!address || !isChosen(address)) return null;
  if (address.startsWith(STORED)) return address.slice(STORED.length);
  const ending = getExtension(address);
  const name = `@sc_${crypto.randomUUID()}-${FILE_NAMES[picture]}.${/^[a-z\d]+$/i.test(ending) ? ending : 'jpg'}`;
  const path = `${USER_CHARACTER_LOCAL_FILE_FOLDER}/${name}`;
  if (address.startsWith(TEMPLATE_PICTURES)) await phone.files.copyAsset(address, `${DOCUMENTS}/${path}`);
  else await phone.files.copy(address, `${DOCUMENTS}/${path}`);
  return path;
}
