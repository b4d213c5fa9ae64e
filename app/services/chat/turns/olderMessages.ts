import type { ChatCore } from './ChatCore.ts';

export const PAGE_SIZE = 30;
/** More loaded messages than this are cut back at the end of a turn. */
const MAX_ENTRIES = 30;
const KEPT_ENTRIES = 20;

/** Adds the next page of older messages to the loaded ones. */
export async function loadOlder(core: ChatCore): Promise<void> {
  const oldest = core.state.entries.at(-1);
  if (!oldest || !core.state.hasOlder) return;
  const { sessionId } = core;
  // Imported messages may share a time: those at the edge are read again, and the loaded ones left out.
  const loaded = new Set(
    core.state.entries.filter(({ timestamp }) => timestamp === oldest.timestamp).map(({ id }) => id),
  );
  const database = await core.database();
  const page = await database.findChatHistoryBySessionId(sessionId, 0, oldest.timestamp, PAGE_SIZE + loaded.size);
  if (core.state.entries.at(-1) !== oldest) return;
  const older = page.filter(({ id }) => !loaded.has(id)).reverse();
  core.set({
    entries: [...core.state.entries, ...older.map((entry) => core.toMessage(entry))],
    hasOlder: older.length >= PAGE_SIZE,
  });
}

/** A long chat keeps only its newest messages loaded, unless the user reads further up. */
export function unloadOlder(core: ChatCore): void {
  const { entries } = core.state;
  if (!core.isReadingOlder && entries.length > MAX_ENTRIES)
    core.set({ entries: entries.slice(0, KEPT_ENTRIES), hasOlder: true });
}
