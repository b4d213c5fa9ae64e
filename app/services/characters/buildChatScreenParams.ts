/*
 * Gathers what a chat screen needs to start with a character: the prompt, a greeting, sampler
 * values and ids. A given session id continues that chat, while an empty or missing one leads to a
 * new random id. The prompt is built from the character as passed in; only the `character` field
 * holds the result of `withImageModel`.
 */
import type { Character } from '../../models/characters/Character.ts';
import { ChatType } from '../../models/promptFormats.ts';
import type { SamplerPreset } from '../../models/User.ts';
import type { ChatScreenParams } from '../chat/ChatScreenParams.ts';
import { buildCharacterPrompt, buildUserDescription } from '../chat/prompts/promptTexts.ts';
import { getSamplerSettings } from '../chat/replies/samplerSettings.ts';
import { withImageModel } from './withImageModel.ts';

/** The assistant doesn't use the user's sampler settings, so that its answers stay precise. */
const ASSISTANT_SAMPLER = { temp: 0.2, dynamicTempRange: 0.5, topP: 1, minP: 0.1 };

function pickGreeting({ charCard }: Character): string | null {
  const { first_mes, alternate_greetings } = charCard.data;
  // The first message and the alternates are equally likely. With three greetings, a random value
  // of 0.7 gives index 2, the last one. An empty list gives undefined, and so null.
  const greetings = [...(first_mes ? [first_mes] : []), ...(alternate_greetings ?? [])];
  return greetings[Math.floor(Math.random() * greetings.length)] ?? null;
}

/** Parameters to open a chat. Without `sessionId` it is a new one, and without `greeting` a random greeting is used. */
export async function buildChatScreenParamsFromCharacter(
  character: Character,
  sessionId?: string | null,
  greeting?: string | null,
  overrideScene?: string | null,
): Promise<ChatScreenParams> {
  const { name, mes_example } = character.charCard.data;
  const [global, chatPartner] = await Promise.all([getSamplerSettings(), withImageModel(character)]);
  // Limited to these four keys, so the other sampler settings can't be read from here by mistake.
  const sampler: Pick<SamplerPreset, keyof typeof ASSISTANT_SAMPLER> =
    character.id === 'veyra' ? ASSISTANT_SAMPLER : global;
  // Drawn once, so that the displayed and the actual greeting of a user's character are the same.
  // An empty `greeting` is kept, because only null or undefined leads to a draw.
  const firstMessage = greeting ?? pickGreeting(character);
  return {
    sessionId: sessionId || `@ch_${crypto.randomUUID()}`,
    promptCacheId: character.id,
    prompt: `${buildUserDescription()}\n\n${buildCharacterPrompt(character, overrideScene)}`,
    displayPrompt: greeting ?? (character.type === 'user' ? firstMessage : null),
    overrideScene: overrideScene ?? null,
    defaultInput: null,
    greeting: firstMessage,
    chatType: character.type === 'user' ? ChatType.CUSTOM_CHARACTER : ChatType.PRESET_CHARACTER,
    chatName: name,
    character: chatPartner,
    referenceIds: [...(character.referenceDocIds ?? [])],
    rolePlayId: null,
    non_interactive: false,
    examplePrompts: mes_example ? [mes_example] : [],
    temp: sampler.temp,
    dynTempRange: sampler.dynamicTempRange,
    topP: sampler.topP,
    minP: sampler.minP,
  };
}
