import { loadSubsystem } from '../../subsystems.ts';
import { exchangeTasksSoon } from '../../tasks/exchangeTasksSoon.ts';
import type { SessionCore } from './SessionCore.ts';

/** What the character has prepared to write may be about something that has changed since. */
export function dropPrepared({ params }: SessionCore): void {
  loadSubsystem('DreamService')
    .then((dreams) => dreams.dropPrepared(params.character.id))
    .catch((error) => console.warn('A prepared message may be out of date:', error));
}

/** When a chat opens: its first question may be about the last one. */
export async function catchUpMemories({ helpers, sessionId }: SessionCore): Promise<void> {
  try {
    await helpers.memories?.catchUp(sessionId);
  } catch (error) {
    console.warn('The last talk may not be remembered:', error);
  }
}

/** From all messages of the chat, unless the user has switched that off for the character. */
export function collectMemories(
  { helpers, sessionId, params, persona, collectsMemories }: SessionCore,
  isOver = false,
): void {
  const collect = async () => {
    if (!collectsMemories) return;
    await helpers.memories?.createNewMemoriesForSession(sessionId, persona, params.character, isOver);
  };
  collect()
    .catch((error) => console.warn('No memories were collected:', error))
    .finally(exchangeTasksSoon);
}
