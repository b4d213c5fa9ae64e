import type { ChatCore } from './ChatCore.ts';
import type { MessageSaver } from './MessageSaver.ts';

/**
 * Messages that others have stored for this chat appear in it, such as one that the character sent by itself. It waits
 * for the user's turn: nothing is on its way to the store then. True when there were any. Pictures that were still
 * being made when the chat was last left arrive too.
 */
export async function takeInArrivals(core: ChatCore, saver: MessageSaver, beforeAdding: () => void): Promise<boolean> {
  await core.untilUsersTurn();
  await saver.flush();
  const oldest = core.state.entries.at(-1)?.timestamp ?? 1;
  const database = await core.database();
  const stored = await database.findChatHistoryBySessionId(core.sessionId, oldest - 1);
  if (core.state.phase !== "user's turn") return takeInArrivals(core, saver, beforeAdding);
  const { entries } = core.state;
  for (const { id, imgPath } of stored) {
    const waiting = imgPath && entries.find((entry) => entry.id === id && !entry.imgPath);
    if (waiting) core.change(waiting.key, { imgPath });
  }
  const arrived = stored
    .filter(({ characterId }) => characterId !== 'user')
    .filter(({ id, timestamp }) => !entries.some((entry) => entry.id === id || entry.timestamp === timestamp));
  if (!arrived.length) return false;
  beforeAdding();
  const all = [...arrived.map((entry) => core.toMessage(entry)), ...core.state.entries];
  core.set({ entries: all.sort((a, b) => b.timestamp - a.timestamp) });
  return true;
}
