/*
 * Lets a tool go on only if its mini-app has a folder in the app's data.
 */
import { phone } from '../../../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../../../config/folders.ts';
import type { MiniAppDefinition } from '../../../../models/apps/MiniAppDefinition.ts';
import { tell } from '../../../utils/alerts.ts';

/** Tells the user and throws if the mini-app isn't installed. */
export async function requireApp(
  { app_data_dirname }: MiniAppDefinition,
  title: string,
  message: string,
): Promise<void> {
  if (await phone.files.exists(`${APP_DATA_PATH}/${app_data_dirname}`)) return;
  // Not awaited, so the tool fails at once without waiting for the user's answer.
  tell(title, message);
  throw new Error(message);
}
