import { DEFAULT_PROMPT_SETTINGS, type PromptSettings } from './promptFormats.ts';

/** The user's profile for characters. */
export interface Persona {
  name: string;
  desc: string;
  /** Path in the documents folder; null or "" for no picture. */
  profileImg: string | null;
}

export type EngineType = 'local' | 'openai' | 'claude' | 'cohere' | 'veyra-cloud';

/** Settings of an engine. */
export interface InferenceSettings {
  type: EngineType;
  /** A model file, an endpoint's address or a cloud model's id. "" if no local model is chosen yet. */
  modelPath: string;
  /** The path of a vision model file. With "mobilevlm", images are described in text instead. */
  visionModelPath: string | null;
  apiKey: string | null;
  apiModel: string | null;
  promptSettings: PromptSettings;
  /** Ids of the characters that use these settings, joined with ",". */
  attachedCharId: string | null;
  title: string | null;
  /** Without one, DEFAULT_PERSONA is used. */
  persona?: Persona | null;
  samplerPresetId: string | null;
  /** A JSON object that is merged into requests to an OpenAI-compatible endpoint. */
  openAIExtraJson?: string;
}

export interface SamplerPreset {
  /** "global" for the settings that are used without a preset. */
  id: string;
  name: string;
  temp: number;
  dynamicTempRange: number;
  topP: number;
  topK: number;
  minP: number;
  contextSize: number;
  /** Maximum tokens of a reply; no limit if not above 0. */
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
