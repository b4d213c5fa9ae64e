import type { Database } from '../../database/Database.ts';
import { shownAddress } from '../../utils/paths.ts';
import type { SessionCore } from './SessionCore.ts';

/** Writes the row by which the chat is listed and opened again. */
export async function storeSession(core: SessionCore, database: Database): Promise<void> {
  const { params } = core;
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
    metaData: metaDataOf(core),
  });
  // Not before: a chat without its row counts as deleted.
  core.isStored = true;
}

/** Changes nothing if the chat isn't stored yet, or was deleted. */
export async function storeMetaData(core: SessionCore): Promise<void> {
  if (core.isStored) await (await core.database()).updateChatHistoryGroupMetaData(core.sessionId, metaDataOf(core));
}

const metaDataOf = ({ params, state }: SessionCore) =>
  JSON.stringify({
    modelPath: shownAddress(state.inferenceSettings.modelPath),
    referenceIds: params.topicIds,
    attached: params.attached?.length ? params.attached : undefined,
    sharedMarks: params.sharedMarks || undefined,
  });
