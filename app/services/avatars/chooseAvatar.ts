import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';

export type Avatar =
  /** `source` is an asset's name or a stored path. */
  { kind: 'rive'; source: string } | { kind: 'live2d'; model: string };

const RIVE = 'rive-';
const LIVE2D = 'live2d-';

/** The animated figure in a character's chats, if there is one. The user's own animation has priority. */
export function chooseAvatar({
  chatBackgroundImage,
  chatBackgroundAnimatedImage: animated,
}: Pick<Character, 'chatBackgroundImage' | 'chatBackgroundAnimatedImage'>): Avatar | null {
  if (animated?.endsWith('.riv')) {
    return { kind: 'rive', source: `file://${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}/${animated}` };
  }
  if (chatBackgroundImage.startsWith(RIVE)) {
    return { kind: 'rive', source: `figures/${chatBackgroundImage.slice(RIVE.length)}.riv` };
  }
  if (animated?.startsWith(LIVE2D)) return { kind: 'live2d', model: animated.slice(LIVE2D.length) };
  return null;
}
