/*
 * Builds chat parameters in which the character takes the card for talking about documents. The
 * prompt contains text made from the character, so it is built again after the card is replaced.
 */
import type { ChatScreenParams } from '../../chat/ChatScreenParams.ts';
import { buildCharacterPrompt, buildUserDescription } from '../../chat/prompts/promptTexts.ts';
import { Database } from '../../database/Database.ts';
import { REFERENCES_CHAT_CHARACTER } from './REFERENCES_CHAT_CHARACTER.ts';

/** Turns the parameters into those of a chat about these documents. Deleted ones are left out. */
export async function aboutDocuments(params: ChatScreenParams, ids: readonly number[]): Promise<ChatScreenParams> {
  const { REFERENCES } = await Database.getInstance();
  const known = new Set((await REFERENCES.getAllReferenceDocs()).map(({ id }) => id));
  // Keeps the given order: [7, 3, 5] becomes [7, 5] when 3 is deleted.
  const topicIds = ids.filter((id) => known.has(id));
  // A copy, so the caller's character keeps its own card.
  const character = { ...params.character, charCard: REFERENCES_CHAT_CHARACTER.charCard };
  return {
    ...params,
    character,
    prompt: `${buildUserDescription()}\n\n${buildCharacterPrompt(character, params.overrideScene)}`,
    referenceIds: [...topicIds],
    topicIds,
  };
}
