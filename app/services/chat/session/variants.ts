import type { InferenceSettings } from '../../../models/User.ts';
import type { ChatScreenParams } from '../ChatScreenParams.ts';
import { ASSISTANT_DRAFT } from '../turns/Draft.ts';

/** What differs between the chat screen and the assistant over other screens. */
export interface VariantRules {
  /** With several engines for the character the user chooses; otherwise the first one serves. */
  offersEngineChoice: boolean;
  /** Where unsent text is stored: see `Draft`. */
  draftOwners(params: ChatScreenParams): [shared: string, own?: string];
  /** The engine's own sampler preset counts, not only the global settings. */
  usesSamplerPresets: boolean;
  /** A prompt format may switch the system prompt off. */
  mayDropSystemPrompt: boolean;
  /** A new chat begins with the last memory whatever the setting says, and also with one not summarised yet. */
  alwaysRemembers: boolean;
  /** All results of the agents go to the model, not only the last one. */
  joinsAgentResults: boolean;
  /** An attachment without a word asks what it is. */
  asksAboutAttachments: boolean;
  /** A notification is shown when a reply ends while the app isn't in view. */
  tellsWhenReady: boolean;
  /** Voice chat speaks by itself; otherwise only with "Speak Responses". */
  speaksInVoiceChat: boolean;
  /** The user can pause a voice chat; otherwise what would pause it ends it. */
  pausesVoiceChat: boolean;
  /** A character without a voice speaks with the user's default voice. */
  usesDefaultVoice: boolean;
  /** Voice chat starts when the engine is ready, unless there is text in the message field. */
  beginsTalking: boolean;
  /** It lies over the app: what speaks or listens there is paused, and no other screen can be opened from the chat. */
  isOverApp: boolean;
  /** The character speaks when the user says nothing for a while. */
  breaksSilence: boolean;
  /** Recognised words appear in the message field. */
  typesHeardWords: boolean;
  /** Without a chat translation, single messages can be translated with the translator's last pair. */
  translatesMessages: boolean;
  /** Pictures are made of a message's key phrases, not of its whole text. */
  picksKeyPhrases: boolean;
  /** Pictures go to this engine also without a vision model. */
  seesPictures(engine: InferenceSettings): boolean;
  /** The message when the engine can't see pictures. */
  noVision: string;
  /** Order of the versions of a reply. */
  showsOldestFirst: boolean;
  /** Seconds. Shown until the engine reports its progress. */
  loadEstimate: number;
}

export const CHAT_VARIANTS = {
  screen: {
    offersEngineChoice: true,
    draftOwners: ({ character, sessionId }) => [character.id, sessionId],
    usesSamplerPresets: true,
    mayDropSystemPrompt: true,
    alwaysRemembers: false,
    joinsAgentResults: false,
    asksAboutAttachments: false,
    tellsWhenReady: true,
    speaksInVoiceChat: true,
    pausesVoiceChat: true,
    usesDefaultVoice: true,
    beginsTalking: false,
    isOverApp: false,
    breaksSilence: true,
    typesHeardWords: false,
    translatesMessages: false,
    picksKeyPhrases: true,
    seesPictures: ({ type, modelPath }) =>
      ['veyra-cloud', 'openai', 'claude'].includes(type) || modelPath.endsWith('.litertlm'),
    noVision: 'Image capabilities are not enabled. Please select a vision model in LLM Vision section.',
    showsOldestFirst: false,
    loadEstimate: 10,
  },
  overlay: {
    offersEngineChoice: false,
    draftOwners: () => [ASSISTANT_DRAFT],
    usesSamplerPresets: false,
    mayDropSystemPrompt: false,
    alwaysRemembers: true,
    joinsAgentResults: true,
    asksAboutAttachments: true,
    tellsWhenReady: false,
    speaksInVoiceChat: false,
    pausesVoiceChat: false,
    usesDefaultVoice: false,
    beginsTalking: true,
    isOverApp: true,
    breaksSilence: false,
    typesHeardWords: true,
    translatesMessages: true,
    picksKeyPhrases: false,
    seesPictures: ({ type }) => ['veyra-cloud', 'openai'].includes(type),
    noVision: 'Image capabilities are not enabled. Install the MobileVLM mini-app to enable image recognition',
    showsOldestFirst: true,
    loadEstimate: 60,
  },
} satisfies Record<string, VariantRules>;
