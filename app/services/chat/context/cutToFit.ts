import type { InferenceSettings } from '../../../models/User.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

/** A cautious guess that holds for all scripts. */
const BYTES_PER_TOKEN = 3;
/** Tokens that every cloud model takes today. */
const CLOUD_CONTEXT = 32_000;

/** What agents have found takes half the model's context at most, or the question would be pushed out of it. */
export async function cutToFit(text: string, { type }: InferenceSettings): Promise<string> {
  const context =
    type === 'local' ? await UserSettingsService.getSetting(UserSettingKey.CONTEXT_LENGTH_SETTING) : CLOUD_CONTEXT;
  const room = (context * BYTES_PER_TOKEN) / 2;
  const bytes = new TextEncoder().encode(text);
  if (bytes.length <= room) return text;
  const beginning = new TextDecoder().decode(bytes.subarray(0, room)).replace(/\ufffd$/, '');
  return `${beginning}…`;
}
