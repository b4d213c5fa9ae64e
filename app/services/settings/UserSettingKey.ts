/*
 * Names the stored settings and gives each one a default, from which both the TypeScript type and
 * the way of parsing follow. `UserSettingsService` looks up the default of a key: a boolean,
 * number or string there means plain text in the store, anything else means JSON, and a missing
 * text means the default itself. A new setting therefore needs an enum member and an entry in
 * `USER_SETTING_DEFAULTS`. Where the default is null or an empty list, the cast beside it carries
 * the real type. `CLOUD_ONLY` decides which mini-app is enabled at first.
 */
import { CLOUD_ONLY } from '../../config/release.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { DEFAULT_PROMPT_SETTINGS, type PromptSettings } from '../../models/promptFormats.ts';
import type { SDModel } from '../../models/SDModels.ts';
import {
  DEFAULT_INFERENCE_SETTINGS,
  type InferenceSettings,
  type Persona,
  type SamplerPreset,
} from '../../models/User.ts';
import type { SDSettings } from '../imagegen/SDSettings.ts';
import type { ClaudeAPISetting, CohereAPISetting, OpenAIAPISetting } from './cloudAccounts.ts';

/** The values are the keys of stored settings and must never change. */
export enum UserSettingKey {
  /**
   * Flags are stored as `true` or `false`, and only the exact text `true` reads as true. `TRUE`
   * gives false.
   */
  HIDE_PRESET_CHARACTERS = 'hide-preset-characters',
  /**
   * Lists are stored as JSON. When read, null entries are dropped, and a text that isn't a list
   * gives the default, here an empty list.
   */
  SAVED_PERSONAS = 'saved-personas',
  LOCK_APP_BIOMETRIC = 'lock-app-biometric',
  SHOW_NSFW = 'show-nsfw-content',
  /**
   * The default true holds only while nothing is stored. Any stored text other than `true`
   * switches this off.
   */
  KEEP_CHAT_SCROLL_AT_BOTTOM = 'keep-chat-scroll-at-bottom',
  CHAT_HAPTICS = 'chat-haptics',
  LOGCAT_ENABLED = 'logcat-enabled',
  FAVOURITE_CHARACTERS_SETTING = 'favourite-characters-setting',
  SHOW_TUTORIAL = 'show-tutorial',
  /**
   * The default is an object, so a stored list or number is replaced by the whole default. Only
   * this outer shape is checked: fields that an older stored object lacks are not filled in.
   */
  PROMPT_SETTINGS_KEY = 'model-settings-v2',
  /**
   * Set-ups besides the global one. `attachedCharId` of an entry can hold several character ids
   * separated by commas, and `getInferenceSettings` picks the entries that contain the requested
   * id.
   */
  SAVED_INFERENCE_SETTINGS = 'saved-inference-settings',
  /**
   * Numbers are read with `parseFloat`, which skips leading spaces and stops at the first
   * character that doesn't fit: ` 12abc` gives 12. Nothing here limits the range.
   */
  N_BATCH_SETTING = 'n-batch-setting',
  G_ATTN_N = 'g-attn-n-setting',
  G_ATTN_W = 'g-attn-w-setting',
  NO_MMAP_SETTING = 'no-mmap-setting',
  LLM_CONTENT_URIS = 'llm-content-uris',
  MAX_RESPONSE_LENGTH = 'max-response-length',
  /**
   * Fractions survive storing: 0.82 is saved as the text `0.82`, which parses to the same number
   * again.
   */
  TEMP_SETTING = 'temp-setting',
  DYN_TEMP_RANGE_SETTING = 'dynamic-temperature-range-setting',
  TOP_P_SETTING = 'top-p-setting',
  TOP_K_SETTING = 'top-k-setting',
  MIN_P_SETTING = 'min-p-setting',
  XTC_PROBABILITY = 'xtc-probability',
  XTC_THRESHOLD = 'xtc-threshold',
  /**
   * The default is a string, so the stored text is returned as it is, without a check against
   * `KVCacheType`. Removing a member of that enum would still leave its text in existing stores.
   */
  KV_CACHE_TYPE = 'kv-cache-type-setting',
  ENABLE_FLASH_ATTN = 'enable-flash-attn-setting',
  CONTEXT_LENGTH_SETTING = 'context-length-setting',
  ENABLE_CPU_REPACK = 'enable-cpu-repack-setting',
  /**
   * Null stands for no accelerator. Because of the null default the text is first tried as JSON:
   * `vulkan` isn't JSON, so it comes back as plain text.
   */
  GPU_DEVICE = 'gpu-device-setting',
  NGL = 'ngl-setting',
  /**
   * The default list isn't empty. Saving an empty list stores `[]` and stays empty, whereas saving
   * null brings `HTP0` back.
   */
  HA_DEVICES = 'ha-devices-setting',
  REPETITION_PENALTY = 'repetition-penalty-setting',
  DRY_MULTIPLIER = 'dry-multiplier-setting',
  DRY_BASE = 'dry-base-setting',
  DRY_ALLOWED_LENGTH = 'dry-allowed-length-setting',
  REPETITION_PENALTY_RANGE = 'repetition-penalty-range-setting',
  DRY_PENALTY_RANGE = 'dry-penalty-range-setting',
  /**
   * The value is spelled differently from the member's name. Stored lists are found under exactly
   * this text, so it has to stay.
   */
  LTM_DISABLED_CHAR_IDS = 'ltm-disabled-char-ds',
  LTM_DISABLED_AUTO_COLLECT_CHAR_IDS = 'ltm-disabled-auto-collect-char-ids',
  /**
   * Null until a model is chosen, then a JSON object. With a null default the shape of the stored
   * object isn't checked, so a change to `LTMLLMSettings` must allow for objects saved earlier.
   */
  LTM_LLM_SETTINGS = 'ltm-llm-settings',
  LTM_INJECT_LAST_MEMORY = 'ltm-inject-last-memory',
  LTM_MAX_MEMORY_INJECTIONS = 'ltm-max-memory-injections',
  LTM_MIN_SCORE = 'ltm-min-score',
  REFERENCE_MAX_INJECTIONS = 'reference-max-injections',
  /**
   * Texts with a string default are never parsed as JSON, so quotation marks that the user types
   * are kept, as in `"quoted"`.
   */
  REFERENCE_INJECT_PREFIX = 'reference-inject-prefix',
  /**
   * The line breaks at the end of the default are part of the value. They are stored and read
   * unchanged, as nothing trims the text.
   */
  REFERENCE_INJECT_SUFFIX = 'reference-inject-suffix',
  REFERENCE_SUMMARY_THRESHOLD = 'reference-summary-threshold',
  /**
   * All three languages are saved together as one object, so changing one means saving the others
   * with it. Null means that none have been chosen.
   */
  TRANSLATE_LLM_SETTINGS = 'translate-llm-settings',
  TRANSLATE_LAST_SELECTED_MODEL = 'translate-last-selected-model',
  VOICE_CHAT_USE_ACCELERATOR = 'voice-chat-use-accelerator',
  VOICE_CHAT_USE_NATIVE = 'voice-chat-use-native',
  VOICE_CHAT_TTS_MIN_CHARS = 'voice-chat-tts-min-chars',
  VOICE_CHAT_NATIVE_STT_LOCALE = 'voice-chat-native-stt-locale',
  SENDS_SPEECH_TO_BROWSER_MAKER = 'sends-speech-to-browser-maker',
  VOICE_CHAT_REMOVE_ASTERISK_CONTENT = 'voice-chat-remove-asterisk-content',
  /**
   * An id from `STT_MODELS`. Null, or an id that is no longer in that list, makes
   * `getVoiceChatSTTModel` fall back to the first model.
   */
  VOICE_CHAT_STT_MODEL = 'voice-chat-stt-model',
  VOICE_CHAT_WHISPER_LANG = 'voice-chat-whisper-lang',
  VOICE_CHAT_MIN_SILENCE = 'voice-chat-min-silence',
  VOICE_CHAT_MAX_LENGTH_IN_SECONDS = 'voice-chat-max-length-in-seconds',
  VOICE_CHAT_ENABLE_SECOND_PASS = 'voice-chat-enable-second-pass',
  VOICE_CHAT_IDLE_TIMEOUT = 'voice-chat-idle-timeout',
  /**
   * Stays a text even if it looks like a number: `42` comes back as the string, because the
   * default is a string. The default contains the placeholder `{{time}}`.
   */
  VOICE_CHAT_IDLE_PROMPT = 'voice-chat-idle-prompt',
  /**
   * The default is null, so the text `12` parses as a JSON number. `parseSettingValue` then
   * returns the original text, which keeps the id a string.
   */
  VOICE_CHAT_DEFAULT_VOICE_ID = 'voice-chat-default-voice-id',
  /**
   * One stored value holds the whole list, so adding or changing an account means saving all of
   * them again.
   */
  OPENAI_API_SETTINGS_V2 = 'openai-api-settings-v2',
  CLAUDE_API_SETTINGS_KEY_V2 = 'claude-api-settings-v2',
  COHERE_API_SETTINGS_KEY = 'cohere-api-settings',
  DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE = 'do-not-process-bg-tasks-when-idle',
  ELEVENLABS_API_KEY = 'elevenlabs-api-key',
  START_SCREEN = 'start-screen',
  /**
   * Null means that no colour has been chosen. Save null to return to that state, because any text
   * counts as a choice.
   */
  CHAT_TEXT_COLOUR = 'chat-text-colour',
  CHAT_TEXT_ACCENT_COLOUR = 'chat-text-accent-colour',
  CHAT_BG_COVER_OPACITY = 'chat-bg-cover-opacity',
  CHAT_TEXT_CHAR_COLOUR = 'chat-text-char-colour',
  UI_LANGUAGE = 'ui-language',
  UI_VOICE_CHAT_MINIMISE_CHAT = 'ui-voice-chat-minimise-chat',
  BRAVE_SEARCH_API_KEY = 'brave-search-api-key',
  SD_SELECTED_MODEL_ID = 'sd-selected-model-id',
  /** The user wants Veyra Cloud to paint, whatever engine answers. */
  CLOUD_MAY_PAINT = 'cloud-may-paint',
  /**
   * Entries are whole model descriptions and not just ids, so a change to `SDModel` also concerns
   * the JSON that is already stored.
   */
  SD_SAVED_MODELS = 'sd-saved-models',
  SD_SAVED_SETTINGS = 'sd-saved-settings',
  SD_LAST_SELECTED_MODEL_ID = 'sd-last-selected-model-id',
  SD_SAVED_TYPE_FILTER = 'sd-saved-type-filter',
  SD_SAVED_TAG_FILTER = 'sd-saved-tag-filter',
  PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING = 'proactive-chat-allowed-characters-setting',
  /**
   * Stored as plain text and not checked against `ProactiveChatFrequency` when read, so renaming
   * one of its values needs a conversion of stored ones.
   */
  PROACTIVE_CHAT_FREQUENCY_SETTING = 'proactive-chat-frequency-setting',
  IMG_RECOGNITION_DOWNSIZE = 'img-recognition-downsize-setting',
  SAMPLER_PRESETS = 'sampler-presets-setting',
  /** Paths that engines of the last restored backup name, and that had no file then. */
  MODELS_NOT_RESTORED = 'models-not-restored',
}

/** Number formats of the on-device engine's key-value cache. */
export enum KVCacheType {
  F32 = 'f32',
  /**
   * The default of `KV_CACHE_TYPE`. As with the other members, the text on the right is what gets
   * stored.
   */
  F16 = 'f16',
  BF16 = 'bf16',
  Q8_0 = 'q8_0',
  Q5_0 = 'q5_0',
  Q5_1 = 'q5_1',
  Q4_0 = 'q4_0',
  Q4_1 = 'q4_1',
  IQ4_NL = 'iq4_nl',
}

/** Accelerators of the on-device engine. Without one it uses the CPU. */
export type GpuDevice = 'opencl' | 'vulkan' | 'qualcomm';

/**
 * These words are stored as the value of `START_SCREEN`, so they have to stay as stable as the
 * keys.
 */
export type StartScreen = 'welcome' | 'chat' | 'characters' | 'history';

export type ProactiveChatFrequency = 'frequent' | 'moderate' | 'sporadic';

/** The model that the user has chosen for summaries, knowledge graphs and impressions. */
export interface LTMLLMSettings {
  /**
   * Saved as part of the JSON under `LTM_LLM_SETTINGS`. Reading it doesn't check that the file
   * still exists.
   */
  baseModelPath: string;
  promptSettings: PromptSettings;
}

/** Language codes of automatic chat translation. */
export interface TranslateLLMSettings {
  /** The language of the user's messages. */
  fromLang: string;
  /** The language that the model gets. */
  modelLang: string;
  /** The language in which replies are shown. */
  toLang: string;
}

/** To be read and saved only with `getEnabledApps`, `getInferenceSettings` and so on of `UserSettingsService`. */
export const ENABLED_APPS_SETTING = 'enabled-apps-setting';
/**
 * The global set-up, used when none is attached to the character. Like `ENABLED_APPS_SETTING` it
 * isn't in the enum, so a loop over `UserSettingKey` misses both, while a loop over
 * `USER_SETTING_DEFAULTS` includes them.
 */
export const INFERENCE_SETTINGS = 'inference-settings';

/** The defaults. Their types also tell how stored texts are parsed. */
export const USER_SETTING_DEFAULTS = {
  [UserSettingKey.HIDE_PRESET_CHARACTERS]: false,
  [UserSettingKey.SAVED_PERSONAS]: [] as Persona[],
  [UserSettingKey.LOCK_APP_BIOMETRIC]: false,
  [UserSettingKey.SHOW_NSFW]: false,
  [UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM]: true,
  [UserSettingKey.CHAT_HAPTICS]: true,
  [UserSettingKey.LOGCAT_ENABLED]: false,
  [UserSettingKey.FAVOURITE_CHARACTERS_SETTING]: [] as string[],
  [UserSettingKey.SHOW_TUTORIAL]: true,
  [UserSettingKey.PROMPT_SETTINGS_KEY]: DEFAULT_PROMPT_SETTINGS,
  [UserSettingKey.SAVED_INFERENCE_SETTINGS]: [] as InferenceSettings[],
  [UserSettingKey.N_BATCH_SETTING]: 0,
  [UserSettingKey.G_ATTN_N]: 1,
  [UserSettingKey.G_ATTN_W]: 512,
  [UserSettingKey.NO_MMAP_SETTING]: false,
  [UserSettingKey.LLM_CONTENT_URIS]: [] as string[],
  [UserSettingKey.MAX_RESPONSE_LENGTH]: -1,
  [UserSettingKey.TEMP_SETTING]: 0.82,
  [UserSettingKey.DYN_TEMP_RANGE_SETTING]: 0.5,
  [UserSettingKey.TOP_P_SETTING]: 1,
  [UserSettingKey.TOP_K_SETTING]: 40,
  [UserSettingKey.MIN_P_SETTING]: 0.1,
  [UserSettingKey.XTC_PROBABILITY]: 0,
  [UserSettingKey.XTC_THRESHOLD]: 0.1,
  [UserSettingKey.KV_CACHE_TYPE]: KVCacheType.F16 as KVCacheType,
  [UserSettingKey.ENABLE_FLASH_ATTN]: true,
  [UserSettingKey.CONTEXT_LENGTH_SETTING]: 2048,
  [UserSettingKey.ENABLE_CPU_REPACK]: false,
  [UserSettingKey.GPU_DEVICE]: null as GpuDevice | null,
  [UserSettingKey.NGL]: 0,
  [UserSettingKey.HA_DEVICES]: ['HTP0'] as string[],
  [UserSettingKey.REPETITION_PENALTY]: 1.03,
  [UserSettingKey.DRY_MULTIPLIER]: 0.8,
  [UserSettingKey.DRY_BASE]: 1.75,
  [UserSettingKey.DRY_ALLOWED_LENGTH]: 2,
  [UserSettingKey.REPETITION_PENALTY_RANGE]: 512,
  [UserSettingKey.DRY_PENALTY_RANGE]: 1024,
  [UserSettingKey.LTM_DISABLED_CHAR_IDS]: [] as string[],
  [UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS]: [] as string[],
  [UserSettingKey.LTM_LLM_SETTINGS]: null as LTMLLMSettings | null,
  [UserSettingKey.LTM_INJECT_LAST_MEMORY]: true,
  [UserSettingKey.LTM_MAX_MEMORY_INJECTIONS]: 1,
  [UserSettingKey.LTM_MIN_SCORE]: 0.6,
  [UserSettingKey.REFERENCE_MAX_INJECTIONS]: 1,
  [UserSettingKey.REFERENCE_INJECT_PREFIX]: '[Related information: ',
  [UserSettingKey.REFERENCE_INJECT_SUFFIX]: ']\n\n',
  [UserSettingKey.REFERENCE_SUMMARY_THRESHOLD]: 1024,
  [UserSettingKey.TRANSLATE_LLM_SETTINGS]: null as TranslateLLMSettings | null,
  [UserSettingKey.TRANSLATE_LAST_SELECTED_MODEL]: 'en-de',
  [UserSettingKey.VOICE_CHAT_USE_ACCELERATOR]: false,
  [UserSettingKey.VOICE_CHAT_USE_NATIVE]: false,
  [UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS]: 50,
  [UserSettingKey.VOICE_CHAT_NATIVE_STT_LOCALE]: null as string | null,
  [UserSettingKey.SENDS_SPEECH_TO_BROWSER_MAKER]: false,
  [UserSettingKey.VOICE_CHAT_REMOVE_ASTERISK_CONTENT]: false,
  [UserSettingKey.VOICE_CHAT_STT_MODEL]: null as string | null,
  /** Null: the user's, see `whisperLanguage`. */
  [UserSettingKey.VOICE_CHAT_WHISPER_LANG]: null as string | null,
  [UserSettingKey.VOICE_CHAT_MIN_SILENCE]: 1.4,
  [UserSettingKey.VOICE_CHAT_MAX_LENGTH_IN_SECONDS]: 60,
  [UserSettingKey.VOICE_CHAT_ENABLE_SECOND_PASS]: false,
  [UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT]: 0,
  [UserSettingKey.VOICE_CHAT_IDLE_PROMPT]: '<silence {{time}}>',
  [UserSettingKey.VOICE_CHAT_DEFAULT_VOICE_ID]: null as string | null,
  [UserSettingKey.OPENAI_API_SETTINGS_V2]: [] as OpenAIAPISetting[],
  [UserSettingKey.CLAUDE_API_SETTINGS_KEY_V2]: [] as ClaudeAPISetting[],
  [UserSettingKey.COHERE_API_SETTINGS_KEY]: [] as CohereAPISetting[],
  [UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE]: false,
  [UserSettingKey.ELEVENLABS_API_KEY]: '',
  [UserSettingKey.START_SCREEN]: 'welcome' as StartScreen,
  [UserSettingKey.CHAT_TEXT_COLOUR]: null as string | null,
  [UserSettingKey.CHAT_TEXT_ACCENT_COLOUR]: null as string | null,
  [UserSettingKey.CHAT_BG_COVER_OPACITY]: 0.7,
  [UserSettingKey.CHAT_TEXT_CHAR_COLOUR]: null as string | null,
  [UserSettingKey.UI_LANGUAGE]: null as string | null,
  [UserSettingKey.UI_VOICE_CHAT_MINIMISE_CHAT]: true,
  [UserSettingKey.BRAVE_SEARCH_API_KEY]: null as string | null,
  [UserSettingKey.SD_SELECTED_MODEL_ID]: null as string | null,
  [UserSettingKey.CLOUD_MAY_PAINT]: false,
  [UserSettingKey.SD_SAVED_MODELS]: [] as SDModel[],
  [UserSettingKey.SD_SAVED_SETTINGS]: [] as SDSettings[],
  [UserSettingKey.SD_LAST_SELECTED_MODEL_ID]: null as string | null,
  [UserSettingKey.SD_SAVED_TYPE_FILTER]: [] as string[],
  [UserSettingKey.SD_SAVED_TAG_FILTER]: [] as string[],
  [UserSettingKey.PROACTIVE_CHAT_ALLOWED_CHARACTERS_SETTING]: [] as string[],
  [UserSettingKey.PROACTIVE_CHAT_FREQUENCY_SETTING]: 'moderate' as ProactiveChatFrequency,
  [UserSettingKey.IMG_RECOGNITION_DOWNSIZE]: 512,
  [UserSettingKey.SAMPLER_PRESETS]: [] as SamplerPreset[],
  [UserSettingKey.MODELS_NOT_RESTORED]: [] as string[],
  [ENABLED_APPS_SETTING]: [CLOUD_ONLY ? 'VeyraCloudScreen' : 'InferenceSettingsScreen'] as MiniAppName[],
  [INFERENCE_SETTINGS]: DEFAULT_INFERENCE_SETTINGS,
};

/** Each stored key with the type of its value. */
export type UserSettings = typeof USER_SETTING_DEFAULTS;
