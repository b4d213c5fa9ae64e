import { loadSubsystem } from '../../subsystems.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { SessionCore } from './SessionCore.ts';

type Changed = Pick<ChatMessage, 'timestamp' | 'message' | 'complete'> & { newText?: string };

/** After messages were changed or deleted. Memories contain what is stored. */
export async function correctMemories(core: SessionCore, messages: readonly Changed[]): Promise<void> {
  const memories = await loadSubsystem('LongTermMemoryService');
  const remembered = messages.map((message) => ({ ...message, ...message.complete }));
  await memories.forgetMessages(core.sessionId, remembered);
}

/** After another version of a reply was chosen. */
export async function rememberVersion(core: SessionCore, before: Changed, after: Changed): Promise<void> {
  const { message: newText } = after.complete ?? after;
  if ((before.complete ?? before).message === newText) return;
  await correctMemories(core, [{ ...before, newText }]).catch((error) =>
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
