/*
 * Loads and stores the settings of the long-term memory, together with the models and prompt
 * formats the user can choose for summaries. `load` has to run first, because the choices are made
 * from what it found. The switches and choices are stored at once through `changeNow`; those that
 * affect queued work then drop the waiting memory tasks, but only if the change went through.
 */
import { createStore } from 'zustand/vanilla';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import { ChatServiceUtils } from '../../chat/ChatServiceUtils.ts';
import { getLocalModels, type LocalModelEntry } from '../../engines/localModels.ts';
import { hasSameParts } from '../../engines/prompts.ts';
import { choiceField, SettingsForm, textField } from '../../settings/SettingsForm.ts';
import { fraction, wholeNumber } from '../../settings/typedValues.ts';
import { type LTMLLMSettings, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { findJobEngine } from '../../tasks/findJobEngine.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { removeMemoryTasks } from './removeMemoryTasks.ts';

const NO_MODEL =
  'You need to have at least one model to enable LLM for summaries. Please select one in the Inference Settings.';
const NO_FORMAT =
  'You need to have at least one custom prompt to enable LLM for summaries. Please select one in the Inference Settings.';

/**
 * Text fields hold what was typed and have a check that turns it into a number; choice fields hold
 * the value itself.
 */
const FIELDS = {
  /** Ids of characters without long-term memory. */
  disabled: choiceField(UserSettingKey.LTM_DISABLED_CHAR_IDS),
  /** Ids of characters that don't collect memories automatically. */
  disabledAutoCollect: choiceField(UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS),
  /** The user's own model for summaries. Null for the built-in ones. */
  llm: choiceField(UserSettingKey.LTM_LLM_SETTINGS),
  recallsLastMemory: choiceField(UserSettingKey.LTM_INJECT_LAST_MEMORY),
  maxInjections: textField(UserSettingKey.LTM_MAX_MEMORY_INJECTIONS, wholeNumber(1)),
  minScore: textField(UserSettingKey.LTM_MIN_SCORE, fraction),
};

interface AvailableModels {
  models: readonly LocalModelEntry[];
  formats: readonly PromptSettings[];
  /** A chat model runs on this device. It is needed for the characters' impressions of the user. */
  hasLocalEngine: boolean;
}

/** The settings of the long-term memory. */
export class MemorySettings extends SettingsForm<typeof FIELDS> {
  /**
   * Before `load` there are no models and formats, so `toggleLLMSettings` refuses to switch on.
   */
  readonly available = createStore<AvailableModels>(() => ({ models: [], formats: [], hasLocalEngine: true }));

  constructor() {
    super(FIELDS, { storesTyping: true });
  }

  override async load(): Promise<void> {
    // If one of these fails, `load` fails and `available` keeps its previous content.
    const [models, formats, engine] = await Promise.all([
      getLocalModels(),
      ChatServiceUtils.getMyPromptSettingPresets(),
      findJobEngine(),
      super.load(),
    ]);
    this.available.setState({ models, formats, hasLocalEngine: Boolean(engine) });
  }

  /** Index of the summarising model's format; -1 when it was changed or deleted. */
  get formatIndex(): number {
    const used = this.values.llm?.promptSettings;
    // The setting holds a whole format rather than its position, so it is found by comparing the
    // parts. Without a model of the user's own the result is -1, too.
    return this.available.getState().formats.findIndex((format) => used && hasSameParts(format, used));
  }

  async toggleLTMEnabled(characterId: string, isOn: boolean): Promise<void> {
    // The setting lists the disabled characters, hence the negation: switching on takes the id
    // out.
    const disabled = withId(this.values.disabled, characterId, !isOn);
    if (await this.changeNow('disabled', disabled)) await this.dropTasks();
  }

  async toggleAutoCollectMemoriesEnabled(characterId: string, isOn: boolean): Promise<void> {
    // Negated for the same reason as in `toggleLTMEnabled`.
    const disabled = withId(this.values.disabledAutoCollect, characterId, !isOn);
    if (await this.changeNow('disabledAutoCollect', disabled)) await this.dropTasks();
  }

  /**
   * Switching on starts with the first model and the first format, and both are needed. If one is
   * missing, the user is told and the setting stays as it was.
   */
  async toggleLLMSettings(isOn: boolean): Promise<void> {
    const { models, formats } = this.available.getState();
    const [model] = models;
    const [promptSettings] = formats;
    if (!isOn) await this.changeModel(null);
    else if (!model) tell('Error', NO_MODEL);
    else if (!promptSettings) tell('Error', NO_FORMAT);
    else await this.changeModel({ baseModelPath: model.path, promptSettings });
  }

  async selectLTMLLMModelPath(baseModelPath: string): Promise<void> {
    const { llm } = this.values;
    // Replaces the path and keeps the format. While the user's own model is off, there is nothing
    // to change.
    if (llm) await this.changeModel({ ...llm, baseModelPath });
  }

  async selectLTMLLMPromptIndex(index: number): Promise<void> {
    const { llm } = this.values;
    const promptSettings = this.available.getState().formats[index];
    // An index without a format is ignored.
    if (llm && promptSettings) await this.changeModel({ ...llm, promptSettings });
  }

  /**
   * Unlike the other switches, this one leaves queued tasks alone.
   */
  async toggleInjectLastMemory(isOn: boolean): Promise<void> {
    await this.changeNow('recallsLastMemory', isOn);
  }

  private async changeModel(llm: LTMLLMSettings | null): Promise<void> {
    if (await this.changeNow('llm', llm)) await this.dropTasks();
  }

  /** Queued tasks may be for a disabled character or another model. */
  private async dropTasks(): Promise<void> {
    // The setting is already stored at this point, so a failure here is logged and doesn't reach
    // the caller.
    await removeMemoryTasks().catch((error) => console.error('Error deleting memory tasks:', messageOf(error)));
  }
}

/**
 * Takes the id out before adding it, so it never appears twice: adding "kip" to "kip", "veyra"
 * gives "veyra", "kip", and removing it gives "veyra". The given list isn't changed.
 */
const withId = (ids: readonly string[], id: string, isIn: boolean) => [
  ...ids.filter((other) => other !== id),
  ...(isIn ? [id] : []),
];
