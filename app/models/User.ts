import { DEFAULT_PROMPT_SETTINGS, type PromptSettings } from './promptFormats.ts';

/** The user, as characters see them. */
export interface Persona {
  name: string;
  desc: string;
  /** Relative to the documents folder; null or "" for no picture. */
  profileImg: string | null;
}

export type EngineType = 'local' | 'openai' | 'claude' | 'cohere' | 'veyra-cloud';

/** One engine set-up. */
export interface InferenceSettings {
  type: EngineType;
  /** A model file, an endpoint's address or a cloud model's id. "" with "local": none chosen yet. */
  modelPath: string;
  /** "mobilevlm" has images described in text; otherwise the path of a vision model file. */
  visionModelPath: string | null;
  apiKey: string | null;
  apiModel: string | null;
  promptSettings: PromptSettings;
  /** Ids of the characters this set-up serves, joined with ",". */
  attachedCharId: string | null;
  title: string | null;
  /** Without one the set-up is used with DEFAULT_PERSONA. */
  persona?: Persona | null;
  samplerPresetId: string | null;
  /** A JSON object merged into the requests of an OpenAI-compatible endpoint. */
  openAIExtraJson?: string;
}

export interface SamplerPreset {
  /** "global" for the settings that hold where no preset is chosen. */
  id: string;
  name: string;
  temp: number;
  dynamicTempRange: number;
  topP: number;
  topK: number;
  minP: number;
  contextSize: number;
  /** A limit for one reply when above 0. */
  maxResponseLength: number;
  xtcProbability: number;
  xtcThreshold: number;
  repetitionPenalty: number;
  dryMultiplier: number;
  dryBase: number;
  dryAllowedLength: number;
  repetitionPenaltyRange: number;
  dryPenaltyRange: number;
}

export const DEFAULT_PERSONA: Persona = { name: 'User', desc: 'A curious human.', profileImg: null };

export const DEFAULT_INFERENCE_SETTINGS: InferenceSettings = {
  type: 'local',
  modelPath: '',
  visionModelPath: null,
  apiKey: null,
  apiModel: null,
  promptSettings: DEFAULT_PROMPT_SETTINGS,
  attachedCharId: null,
  title: null,
  persona: DEFAULT_PERSONA,
  samplerPresetId: null,
};
