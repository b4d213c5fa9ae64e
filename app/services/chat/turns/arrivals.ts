import type { ChatCore } from './ChatCore.ts';

/**
 * Shows messages that were stored from outside this chat, such as one that the character sent by itself, and pictures
 * that were finished after the chat was last left. Waits for the user's turn: no other writes are pending then. Returns
 * whether there are new messages.
 */
export async function takeInArrivals(core: ChatCore, beforeAdding: () => void): Promise<boolean> {
  await core.untilUsersTurn();
  await core.saver.flush();
  const oldest = core.state.entries.at(-1)?.timestamp ?? 1;
  const database = await core.database();
  const stored = await database.findChatHistoryBySessionId(core.sessionId, oldest - 1);
  if (core.state.phase !== "user's turn") return takeInArrivals(core, beforeAdding);
  const { entries } = core.state;
  for (const { id, imgPath, message } of stored) {
    // The stored text may be another version of the newest reply.
    const withoutPicture =
      imgPath && entries.find((entry) => entry.id === id && !entry.imgPath && entry.message === message);
    if (withoutPicture) core.change(withoutPicture.key, { imgPath });
  }
  const arrived = stored
    .filter(({ characterId }) => characterId !== 'user')
    .filter(({ id, timestamp }) => !entries.some((entry) => entry.id === id || entry.timestamp === timestamp));
  if (!arrived.length) return false;
  void core.changeMessages(async () => {});
  beforeAdding();
  const all = [...arrived.map((entry) => core.toMessage(entry)), ...core.state.entries];
  core.set({ entries: all.sort((a, b) => b.timestamp - a.timestamp) });
  return true;
}
