import { loadSubsystem } from '../../subsystems.ts';
import { exchangeTasksSoon } from '../../tasks/exchangeTasksSoon.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { SessionCore } from './SessionCore.ts';

type Changed = Pick<ChatMessage, 'timestamp' | 'message' | 'complete'> & { newText?: string };

/** After messages were changed or deleted. Memories contain what is stored. */
export async function correctMemories(core: SessionCore, messages: readonly Changed[]): Promise<void> {
  dropPrepared(core);
  const memories = await loadSubsystem('LongTermMemoryService');
  const remembered = messages.map((message) => ({ ...message, ...message.complete }));
  await memories.forgetMessages(core.sessionId, remembered);
}

/** After another version of a reply was chosen. */
export async function rememberVersion(core: SessionCore, before: Changed, after: Changed): Promise<void> {
  const { message: newText } = after.complete ?? after;
  const { message } = before.complete ?? before;
  if (message === newText) return;
  try {
    const memories = await loadSubsystem('LongTermMemoryService');
    await memories.forgetMessages(core.sessionId, [{ ...before, message, newText }], true);
  } catch (error) {
    console.warn('A memory keeps the earlier version of a reply:', error);
  }
}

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
