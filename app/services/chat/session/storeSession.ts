import type { Database } from '../../database/Database.ts';
import type { SessionCore } from './SessionCore.ts';

/** Writes the chat's own row, by which it is listed and opened again. */
export async function storeSession(
  { params, state }: SessionCore,
  database: Database,
  roleplayId: number | null = null,
): Promise<void> {
  await database.insertOrUpdateChatHistoryGroup({
    sessionId: params.sessionId,
    name: params.chatName,
    displayPrompt: params.displayPrompt,
    characterId: params.character.id,
    overrideGreeting: params.greeting,
    overrideScene: params.overrideScene,
    created: Date.now(),
    roleplayId,
    metaData: JSON.stringify({ modelPath: state.inferenceSettings.modelPath }),
  });
}
