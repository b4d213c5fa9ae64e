import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { ChatServiceUtils } from '../../chat/ChatServiceUtils.ts';
import { getLocalModels, type LocalModelEntry } from '../../engines/localModels.ts';
import { hasSameParts } from '../../engines/prompts.ts';
import { TypedSetting } from '../../settings/TypedSetting.ts';
import { fraction, wholeNumber } from '../../settings/typedValues.ts';
import {
  type LTMLLMSettings,
  USER_SETTING_DEFAULTS,
  UserSettingKey,
  type UserSettings,
} from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { findJobEngine } from '../../tasks/findJobEngine.ts';
import { messageOf } from '../../utils/errors.ts';
import { removeMemoryTasks } from './removeMemoryTasks.ts';

const {
  LTM_DISABLED_CHAR_IDS,
  LTM_DISABLED_AUTO_COLLECT_CHAR_IDS,
  LTM_LLM_SETTINGS,
  LTM_INJECT_LAST_MEMORY,
  LTM_MAX_MEMORY_INJECTIONS,
  LTM_MIN_SCORE,
} = UserSettingKey;

const KEYS = [
  LTM_DISABLED_CHAR_IDS,
  LTM_DISABLED_AUTO_COLLECT_CHAR_IDS,
  LTM_LLM_SETTINGS,
  LTM_INJECT_LAST_MEMORY,
] as const;

const NO_MODEL =
  'You need to have at least one model to enable LLM for summaries. Please select one in the Inference Settings.';
const NO_FORMAT =
  'You need to have at least one custom prompt to enable LLM for summaries. Please select one in the Inference Settings.';

interface MemorySettingsState {
  /** Ids of characters without long-term memory, and of those that don't collect memories automatically. */
  disabled: readonly string[];
  disabledAutoCollect: readonly string[];
  /** The user's own model for summaries. Null for the built-in ones. */
  llm: LTMLLMSettings | null;
  models: readonly LocalModelEntry[];
  formats: readonly PromptSettings[];
  /** Index of that model's format in `formats`; -1 when it was changed or deleted. */
  formatIndex: number;
  recallsLastMemory: boolean;
  /** A chat model runs on this device. It is needed for the characters' impressions of the user. */
  hasLocalEngine: boolean;
}

/** The settings of the long-term memory. Each change is saved at once. */
export class MemorySettings {
  readonly state = createStore<MemorySettingsState>(() => ({
    ...fromSettings(USER_SETTING_DEFAULTS),
    models: [],
    formats: [],
    formatIndex: -1,
    hasLocalEngine: true,
  }));
  readonly maxInjections = new TypedSetting(LTM_MAX_MEMORY_INJECTIONS, wholeNumber(1));
  readonly minScore = new TypedSetting(LTM_MIN_SCORE, fraction);

  constructor(private readonly translate: (text: string) => string = (text) => text) {}

  private get now(): MemorySettingsState {
    return this.state.getState();
  }

  async read(): Promise<void> {
    const [settings, models, formats, engine] = await Promise.all([
      UserSettingsService.getMultipleSettings(KEYS),
      getLocalModels(),
      ChatServiceUtils.getMyPromptSettingPresets(),
      findJobEngine(),
      this.maxInjections.load(),
      this.minScore.load(),
    ]);
    const formatIndex = indexOfFormat(formats, settings[LTM_LLM_SETTINGS]?.promptSettings);
    this.state.setState({ ...fromSettings(settings), models, formats, formatIndex, hasLocalEngine: Boolean(engine) });
  }

  async toggleLTMEnabled(characterId: string, isOn: boolean): Promise<void> {
    const disabled = withId(this.now.disabled, characterId, !isOn);
    if (await this.change(LTM_DISABLED_CHAR_IDS, disabled, { disabled })) await this.dropTasks();
  }

  async toggleAutoCollectMemoriesEnabled(characterId: string, isOn: boolean): Promise<void> {
    const disabledAutoCollect = withId(this.now.disabledAutoCollect, characterId, !isOn);
    const isSaved = await this.change(LTM_DISABLED_AUTO_COLLECT_CHAR_IDS, disabledAutoCollect, { disabledAutoCollect });
    if (isSaved) await this.dropTasks();
  }

  async toggleLLMSettings(isOn: boolean): Promise<void> {
    const [model] = this.now.models;
    const [promptSettings] = this.now.formats;
    if (!isOn) await this.changeModel(null, -1);
    else if (!model) this.tell(NO_MODEL);
    else if (!promptSettings) this.tell(NO_FORMAT);
    else await this.changeModel({ baseModelPath: model.path, promptSettings }, 0);
  }

  async selectLTMLLMModelPath(baseModelPath: string): Promise<void> {
    const { llm, formatIndex } = this.now;
    if (llm) await this.changeModel({ ...llm, baseModelPath }, formatIndex);
  }

  async selectLTMLLMPromptIndex(index: number): Promise<void> {
    const { llm, formats } = this.now;
    const promptSettings = formats[index];
    if (llm && promptSettings) await this.changeModel({ ...llm, promptSettings }, index);
  }

  async toggleInjectLastMemory(isOn: boolean): Promise<void> {
    await this.change(LTM_INJECT_LAST_MEMORY, isOn, { recallsLastMemory: isOn });
  }

  private async changeModel(llm: LTMLLMSettings | null, formatIndex: number): Promise<void> {
    if (await this.change(LTM_LLM_SETTINGS, llm, { llm, formatIndex })) await this.dropTasks();
  }

  /** Shows the change at once, and reverts it if it can't be saved. */
  private async change<Key extends keyof UserSettings>(
    key: Key,
    value: UserSettings[Key],
    shown: Partial<MemorySettingsState>,
  ): Promise<boolean> {
    const before = this.now;
    this.state.setState(shown);
    const isSaved = await this.save(key, value);
    if (!isSaved) this.state.setState(before);
    return isSaved;
  }

  private async save<Key extends keyof UserSettings>(key: Key, value: UserSettings[Key]): Promise<boolean> {
    try {
      await UserSettingsService.saveSetting(key, value);
      return true;
    } catch (error) {
      this.tell(messageOf(error));
      return false;
    }
  }

  /** Queued tasks may be for a disabled character or another model. */
  private async dropTasks(): Promise<void> {
    await removeMemoryTasks().catch((error) => console.error('Error deleting memory tasks:', messageOf(error)));
  }

  private tell(text: string): void {
    phone.alerts.show(this.translate('Error'), this.translate(text)).catch(console.error);
  }
}

function fromSettings(settings: Pick<UserSettings, (typeof KEYS)[number]>) {
  return {
    disabled: settings[LTM_DISABLED_CHAR_IDS],
    disabledAutoCollect: settings[LTM_DISABLED_AUTO_COLLECT_CHAR_IDS],
    llm: settings[LTM_LLM_SETTINGS],
    recallsLastMemory: settings[LTM_INJECT_LAST_MEMORY],
  };
}

const withId = (ids: readonly string[], id: string, isIn: boolean) => [
  ...ids.filter((other) => other !== id),
  ...(isIn ? [id] : []),
];

/** Finds a format by its texts, as its name may have changed. */
function indexOfFormat(formats: readonly PromptSettings[], used: PromptSettings | undefined): number {
  return formats.findIndex((format) => used && hasSameParts(format, used));
}
