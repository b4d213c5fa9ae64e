import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { Character } from '../../../models/characters/Character.ts';

const DESCRIPTION =
  "Veyra is an AI assistant who is a subject matter expert. Veyra and {{user}} is having a discussion related to a PDF document. Veyra uses relevant info given to her by the system to answer user's queries factually. If the system did not find any relevant information, ask the user to be more specific.";

/** The assistant for chats about documents. */
export const REFERENCES_CHAT_CHARACTER: Character = {
  ...VEYRA,
  charCard: { ...VEYRA.charCard, data: { ...VEYRA.charCard.data, description: DESCRIPTION } },
};
