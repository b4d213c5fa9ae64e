import { phone } from '../../../../phone/ports/phone.ts';
import { Database } from '../../database/Database.ts';
import { sceneKey } from '../../roleplay/sceneKey.ts';
import { draftKeysOf } from './Draft.ts';

/** Set once no chat needs a shared draft any more. A backup without it comes from an earlier version. */
export const DRAFTS_MOVED = 'chats-have-own-drafts';
const ALL = -1;

/**
 * In earlier versions, all chats with a character showed the same draft, and so did all chats of a scene. Moves it to the
 * latest of them.
 */
export async function moveSharedDrafts(): Promise<void> {
  if (await phone.store.get(DRAFTS_MOVED)) return;
  const chats = await (await Database.getInstance()).getChatHistoryGroups(null, 0, ALL);
  const latest = new Map<string, string>();
  for (const { sessionId, characterId, roleplayId } of chats) {
    const owner = roleplayId ? sceneKey(roleplayId) : characterId;
    if (owner && !latest.has(owner)) latest.set(owner, sessionId);
  }
  const moved: Record<string, string> = {};
  const old: string[] = [];
  for (const [owner, sessionId] of latest) {
    const [from, to] = [draftKeysOf(owner), draftKeysOf(sessionId)];
    const stored = await phone.store.getMany([from.text, from.image, from.sentFile, to.text, to.image]);
    if (stored[to.text] || stored[to.image]) continue;
    for (const part of ['text', 'image', 'sentFile'] as const) {
      const value = stored[from[part]];
      if (!value) continue;
      moved[to[part]] = value;
      old.push(from[part]);
    }
  }
  await phone.store.setMany({ ...moved, [DRAFTS_MOVED]: 'true' });
  for (const key of old) await phone.store.remove(key);
}
