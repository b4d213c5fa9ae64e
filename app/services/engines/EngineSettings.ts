import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { MODEL_VISION_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { PromptSettings } from '../../models/promptFormats.ts';
import {
  DEFAULT_INFERENCE_SETTINGS,
  DEFAULT_PERSONA,
  type InferenceSettings,
  type Persona,
  type SamplerPreset,
} from '../../models/User.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { ChatServiceUtils } from '../chat/ChatServiceUtils.ts';
import type { ClaudeAPISetting, CohereAPISetting, OpenAIAPISetting } from '../settings/cloudAccounts.ts';
import { showAndStore } from '../settings/showAndStore.ts';
import { UserService } from '../settings/UserService.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { isConfirmed, tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { isModelChosen } from './isModelChosen.ts';
import { getLocalModels, type LocalModelEntry } from './localModels.ts';

/** The user's own cloud endpoints, by kind. */
export interface Endpoints {
  openai: OpenAIAPISetting;
  claude: ClaudeAPISetting;
  cohere: CohereAPISetting;
}
export type EndpointKind = keyof Endpoints;
export type EndpointLists = { [Kind in EndpointKind]: Endpoints[Kind][] };

export interface EngineSettingsState {
  isLoaded: boolean;
  current: InferenceSettings;
  localModels: LocalModelEntry[];
  /** Paths of vision model files. */
  visionModels: string[];
  /** The mini-app that puts pictures into words is there. */
  hasMobileVLM: boolean;
  endpoints: EndpointLists;
  savedEngines: InferenceSettings[];
  samplerPresets: SamplerPreset[];
  characters: Character[];
  /** The user's own formats, by name. */
  prompts: PromptSettings[];
  defaultPersona: Persona;
  personas: Persona[];
  /** 0 to 1 while a picked model is copied, else null. */
  copying: number | null;
}

const SETTINGS = [
  UserSettingKey.SAVED_INFERENCE_SETTINGS,
  UserSettingKey.SAMPLER_PRESETS,
  UserSettingKey.SAVED_PERSONAS,
  UserSettingKey.OPENAI_API_SETTINGS_V2,
  UserSettingKey.CLAUDE_API_SETTINGS_KEY_V2,
  UserSettingKey.COHERE_API_SETTINGS_KEY,
] as const;

/** The chat engine and everything the user can build one from. The other files of this folder change it. */
export class EngineSettings {
  readonly state = createStore<EngineSettingsState>(() => ({
    isLoaded: false,
    current: DEFAULT_INFERENCE_SETTINGS,
    localModels: [],
    visionModels: [],
    hasMobileVLM: false,
    endpoints: { openai: [], claude: [], cohere: [] },
    savedEngines: [],
    samplerPresets: [],
    characters: [],
    prompts: [],
    defaultPersona: DEFAULT_PERSONA,
    personas: [],
    copying: null,
  }));
  /** How many changes there were: a slow read notices that it is out of date. */
  private changes = 0;

  get now(): EngineSettingsState {
    return this.state.getState();
  }

  async loadMyModels(): Promise<void> {
    const before = this.changes;
    try {
      const stored = await readAll();
      // What the user has changed meanwhile is newer than what was read.
      if (before !== this.changes) await this.loadMyModels();
      else this.state.setState({ ...stored, isLoaded: true });
    } catch (error) {
      this.alert('Error', messageOf(error));
    }
  }

  /** Waits for the settings. True when they can't be read. */
  async hasModel(): Promise<boolean> {
    if (!this.now.isLoaded) await this.loadMyModels();
    return !this.now.isLoaded || isModelChosen(this.now.current);
  }

  /** The one way to change the current engine. Also drops what was cached for the earlier one. */
  async updateInferenceSettings(record: InferenceSettings): Promise<void> {
    // As it will be read again, so that it equals its stored copies.
    const current: InferenceSettings = JSON.parse(JSON.stringify(record));
    await this.change({ current }, () => UserService.saveInferenceSettings(current));
  }

  /** Shows a change at once and stores it. After a failure the screen shows what is stored: that engine answers. */
  async change(change: Partial<EngineSettingsState>, save: () => Promise<void>): Promise<void> {
    this.changes++;
    if (!(await showAndStore(this.state, change, save))) await this.loadMyModels();
  }

  /** Doesn't wait until the alert is closed. */
  alert(title: string, text: string): void {
    tell(title, text);
  }

  /** True when the user presses "Delete". */
  confirmDeletion(title: string, text: string): Promise<boolean> {
    return isConfirmed(title, text, { text: 'Delete', style: 'destructive' });
  }
}

async function readAll(): Promise<Omit<EngineSettingsState, 'isLoaded' | 'copying'>> {
  const [[current], stored, prompts, defaultPersona, localModels, visionFiles, { visible }, apps] = await Promise.all([
    UserSettingsService.getInferenceSettings(),
    UserSettingsService.getMultipleSettings(SETTINGS),
    ChatServiceUtils.getMyPromptSettingPresets(),
    UserSettingsService.getDefaultPersona(),
    getLocalModels(),
    phone.files.list(MODEL_VISION_LOCAL_FILE_PATH_BASE),
    readLibrary(),
    UserSettingsService.getEnabledApps(),
  ]);
  return {
    current,
    localModels,
    hasMobileVLM: apps.includes('MobileVLMAppScreen'),
    visionModels: visionFiles.filter((file) => file.isFile).map((file) => file.path),
    endpoints: {
      openai: stored[UserSettingKey.OPENAI_API_SETTINGS_V2],
      claude: stored[UserSettingKey.CLAUDE_API_SETTINGS_KEY_V2],
      cohere: stored[UserSettingKey.COHERE_API_SETTINGS_KEY],
    },
    savedEngines: stored[UserSettingKey.SAVED_INFERENCE_SETTINGS],
    samplerPresets: stored[UserSettingKey.SAMPLER_PRESETS],
    characters: visible,
    prompts: prompts.sort((a, b) => (a.name ?? '').localeCompare(b.name ?? '')),
    defaultPersona,
    personas: stored[UserSettingKey.SAVED_PERSONAS],
  };
}
