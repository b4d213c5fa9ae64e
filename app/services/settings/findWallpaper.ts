import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';

export const WALLPAPER_FOLDER = `${APP_DATA_PATH}/wallpaper`;

/** Address of the picture or video that the user has chosen as background of all chats. */
export async function findWallpaper(): Promise<string | undefined> {
  if (!(await phone.files.exists(WALLPAPER_FOLDER))) return undefined;
  const [first] = await phone.files.list(WALLPAPER_FOLDER);
  return first && `file://${first.path}`;
}
