import type { InferenceSettings } from '../../../models/User.ts';

/** In what a chat differs by the screen that shows it. */
export interface VariantRules {
  /** With several engines for the character the user chooses; otherwise the first one serves. */
  offersEngineChoice: boolean;
  /** What is typed outlives the screen. Otherwise the character's draft shows, and stays until it is sent. */
  keepsDraft: boolean;
  /** The engine's own sampler preset counts, not only the global settings. */
  usesSamplerPresets: boolean;
  /** A prompt format may switch the system prompt off. */
  mayDropSystemPrompt: boolean;
  /** Memories of what the engine still reads stay out. */
  leavesOutFreshMemories: boolean;
  /** A new chat begins with the last memory whatever the setting says, and also with one not summarised yet. */
  alwaysRemembers: boolean;
  /** All results of the agents go to the model, not only the last one. */
  joinsAgentResults: boolean;
  /** An attachment without a word asks what it is. */
  asksAboutAttachments: boolean;
  playsVideoBackground: boolean;
  /** A notice tells of a reply that ended while the app was out of view. */
  tellsWhenReady: boolean;
  /** The chat history drawer is told when the chat is left. */
  refreshesHistory: boolean;
  /** Voice chat speaks by itself; otherwise only with "Speak Responses". */
  speaksInVoiceChat: boolean;
  /** The user's standard voice stands in for a character without one. */
  usesDefaultVoice: boolean;
  /** Talk begins by itself when the engine is ready, unless something stands in the message field. */
  beginsTalking: boolean;
  /** Voices and ears of the app below rest as long as the chat is open. */
  takesFloor: boolean;
  /** The character speaks when the user says nothing for a while. */
  breaksSilence: boolean;
  /** What is heard appears in the message field. */
  typesHeardWords: boolean;
  /** Without a chat translation, single messages can be translated with the translator's last pair. */
  translatesMessages: boolean;
  /** Pictures are made of a message's key phrases, not of its whole text. */
  picksKeyPhrases: boolean;
  /** Pictures from the library go to this engine also without a vision model. */
  seesPictures(engine: InferenceSettings): boolean;
  /** Those from the camera do, too. */
  seesPhotos: boolean;
  /** For a picture that the engine wouldn't see. */
  noVision: string;
  /** This engine's replies begin within a reasoning section. */
  beginsInThought(engine: InferenceSettings): boolean;
  /** A picture that is being looked at shows once, not in its message too. */
  showsPictureOnce: boolean;
  /** Seconds, until the engine tells more. */
  loadEstimate: number;
}

export const CHAT_VARIANTS = {
  screen: {
    offersEngineChoice: true,
    keepsDraft: true,
    usesSamplerPresets: true,
    mayDropSystemPrompt: true,
    leavesOutFreshMemories: true,
    alwaysRemembers: false,
    joinsAgentResults: false,
    asksAboutAttachments: false,
    playsVideoBackground: true,
    tellsWhenReady: true,
    refreshesHistory: true,
    speaksInVoiceChat: true,
    usesDefaultVoice: true,
    beginsTalking: false,
    takesFloor: false,
    breaksSilence: true,
    typesHeardWords: false,
    translatesMessages: false,
    picksKeyPhrases: true,
    seesPictures: ({ type, modelPath }) =>
      ['veyra-cloud', 'openai', 'claude'].includes(type) || modelPath.endsWith('.litertlm'),
    seesPhotos: true,
    noVision: 'Image capabilities are not enabled. Please select a vision model in LLM Vision section.',
    beginsInThought: () => false,
    showsPictureOnce: false,
    loadEstimate: 10,
  },
  overlay: {
    offersEngineChoice: false,
    keepsDraft: false,
    usesSamplerPresets: false,
    mayDropSystemPrompt: false,
    leavesOutFreshMemories: false,
    alwaysRemembers: true,
    joinsAgentResults: true,
    asksAboutAttachments: true,
    playsVideoBackground: false,
    tellsWhenReady: false,
    refreshesHistory: false,
    speaksInVoiceChat: false,
    usesDefaultVoice: false,
    beginsTalking: true,
    takesFloor: true,
    breaksSilence: false,
    typesHeardWords: true,
    translatesMessages: true,
    picksKeyPhrases: false,
    seesPictures: ({ type }) => ['veyra-cloud', 'openai'].includes(type),
    seesPhotos: false,
    noVision: 'Image capabilities are not enabled. Install the MobileVLM mini-app to enable image recognition',
    beginsInThought: ({ promptSettings }) => promptSettings.sys_prompt_start.includes('[|system|]'),
    showsPictureOnce: true,
    loadEstimate: 60,
  },
} satisfies Record<string, VariantRules>;
