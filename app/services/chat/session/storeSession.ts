import type { Database } from '../../database/Database.ts';
import { shownAddress } from '../../utils/paths.ts';
import type { SessionCore } from './SessionCore.ts';

/** Writes the row by which the chat is listed and opened again. */
export async function storeSession(core: SessionCore, database: Database): Promise<void> {
  const { params, state } = core;
  const earlier = await database.findChatHistoryGroupBySessionId(params.sessionId);
  await database.insertOrUpdateChatHistoryGroup({
    sessionId: params.sessionId,
    name: params.chatName,
    displayPrompt: params.displayPrompt,
    characterId: params.character.id,
    overrideGreeting: params.greeting,
    overrideScene: params.overrideScene,
    created: Date.now(),
    roleplayId: earlier?.roleplayId ?? null,
    metaData: JSON.stringify({
      modelPath: shownAddress(state.inferenceSettings.modelPath),
      referenceIds: params.topicIds,
      sharedMarks: params.sharedMarks || undefined,
    }),
  });
  // Not before: a chat without its row counts as deleted.
  core.isStored = true;
}
