import { loadSubsystem } from '../../subsystems.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { SessionCore } from './SessionCore.ts';

type Changed = Pick<ChatMessage, 'timestamp' | 'message'> & { newText?: string };

/** After messages were changed or deleted. */
export async function correctMemories(core: SessionCore, messages: readonly Changed[]): Promise<void> {
  const memories = await loadSubsystem('LongTermMemoryService');
  await memories.forgetMessages(core.sessionId, messages);
}

/** After another version of a reply was chosen. */
export async function rememberVersion(core: SessionCore, before: Changed, { message }: Changed): Promise<void> {
  if (before.message === message) return;
  await correctMemories(core, [{ ...before, newText: message }]).catch((error) =>
    console.warn('A memory keeps the earlier version of a reply:', error),
  );
}

/** From all messages of the chat, unless the user has switched that off for the character. */
export function collectMemories({ helpers, sessionId, params, persona, collectsMemories }: SessionCore): void {
  if (!collectsMemories) return;
  helpers.memories
    ?.createNewMemoriesForSession(sessionId, persona, params.character)
    .catch((error) => console.warn('No memories were collected:', error));
}
