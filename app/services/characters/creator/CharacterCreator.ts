import { createStore } from 'zustand/vanilla';
import { EVENT_REFRESH_CHARACTERS } from '../../../config/channels.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { DEFAULT_PERSONA, type InferenceSettings, type Persona } from '../../../models/User.ts';
import type { ChatService } from '../../chat/ChatService.ts';
import { ChatServiceUtils } from '../../chat/ChatServiceUtils.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { removeThinkingTags } from '../../utils/text.ts';
import { UnfinishedWork } from '../../utils/UnfinishedWork.ts';
import { NOTHING_CHOSEN, saveCharacter } from '../savedCharacters.ts';
import { type CreatorSavedData, NOTHING_SAVED, parseSavedData } from './CreatorSavedData.ts';
import { CREATOR_STEPS, CREATOR_SYSTEM_PROMPT, type CreatorStep, drawKeywords, fillTemplate } from './creatorSteps.ts';

interface CharacterCreatorState {
  data: CreatorSavedData;
  templates: Record<CreatorStep, string>;
  /** Null until it is read: nothing can be generated before. */
  engine: InferenceSettings | null;
  persona: Persona;
  /** The model writes, or the character is being saved. */
  isBusy: boolean;
  nameError: string | null;
}

/** Writes a new character together with the user's chat model. What is unfinished waits for the next visit. */
export class CharacterCreator {
  readonly state = createStore<CharacterCreatorState>(() => ({
    data: NOTHING_SAVED,
    templates: {
      description: CREATOR_STEPS.description.template,
      personality: CREATOR_STEPS.personality.template,
      scenario: CREATOR_STEPS.scenario.template,
    },
    engine: null,
    persona: DEFAULT_PERSONA,
    isBusy: false,
    nameError: null,
  }));
  private readonly unfinished = new UnfinishedWork('saved_cc_data');
  private writer: ChatService | undefined;
  private isClosed = false;

  constructor(private readonly translate: (text: string) => string = (text) => text) {}

  /** Call `close` when the screen goes away. */
  async open(): Promise<void> {
    this.isClosed = false;
    const offered = this.offerSavedData();
    try {
      const [[engine = null], persona] = await Promise.all([
        UserSettingsService.getInferenceSettings(),
        UserSettingsService.getDefaultPersona(),
      ]);
      this.state.setState({ engine, persona });
    } catch (error) {
      tellError(error, this.translate);
    }
    await offered;
  }

  /** The last words are kept, and a model that still writes stops. */
  async close(): Promise<void> {
    this.isClosed = true;
    this.writer?.stopGenerating().catch(() => {});
    await this.unfinished.flush();
  }

  change(change: Partial<CreatorSavedData>): void {
    if (this.isClosed) return;
    this.state.setState(({ data, nameError }) => ({
      data: { ...data, ...change },
      nameError: change.charName === undefined ? nameError : null,
    }));
    this.unfinished.keep(() => this.state.getState().data);
  }

  changeTemplate(step: CreatorStep, template: string): void {
    this.state.setState(({ templates }) => ({ templates: { ...templates, [step]: template } }));
  }

  randomizeKeywords(step: CreatorStep): void {
    const { keywords, ideas } = CREATOR_STEPS[step];
    this.change({ [keywords]: drawKeywords(ideas) });
  }

  /** True once the step's text is written. */
  async generate(step: CreatorStep): Promise<boolean> {
    const { data, engine, isBusy } = this.state.getState();
    const { text, needs } = CREATOR_STEPS[step];
    if (!engine || isBusy || !data[needs]) return false;
    this.state.setState({ isBusy: true });
    try {
      const writer = await ChatServiceUtils.getChatService({
        sessionId: crypto.randomUUID(),
        systemPrompt: CREATOR_SYSTEM_PROMPT,
        inferenceSettings: { ...engine, persona: DEFAULT_PERSONA },
        history: [],
        character: VEYRA,
        onReady: () => {},
      });
      this.writer = writer;
      writer.onInfer((piece) => this.change({ [text]: this.state.getState().data[text] + piece }));
      const reply = await writer.infer(formatPrompt(this.state.getState(), step), null);
      this.change({ [text]: removeThinkingTags(reply) });
      return true;
    } catch (error) {
      if (!this.isClosed) tellError(error, this.translate);
      return false;
    } finally {
      this.writer?.dispose();
      this.writer = undefined;
      this.state.setState({ isBusy: false });
    }
  }

  /** The new character's row id; null when it can't be saved yet. */
  async onConfirmCharacter(): Promise<number | null> {
    const { data, isBusy } = this.state.getState();
    if (isBusy) return null;
    if (!data.charName) {
      this.state.setState({ nameError: 'Character name cannot be empty.' });
      return null;
    }
    this.state.setState({ isBusy: true });
    try {
      const id = await saveCharacter(characterOf(data));
      await this.unfinished.forget();
      deviceEvents.emit(EVENT_REFRESH_CHARACTERS, undefined);
      return id;
    } catch (error) {
      tellError(error, this.translate);
      return null;
    } finally {
      this.state.setState({ isBusy: false });
    }
  }

  private async offerSavedData(): Promise<void> {
    const data = await this.unfinished.offer(parseSavedData);
    if (data) this.state.setState({ data });
  }
}

/** The whole text that the model gets. */
export function formatPrompt({ data, templates, engine, persona }: CharacterCreatorState, step: CreatorStep): string {
  const { input_prefix = '', input_suffix = '' } = engine?.promptSettings ?? {};
  return input_prefix + fillTemplate(step, templates[step], data, persona) + input_suffix;
}

function characterOf({ charName, charDesc, charPersonality, charScenario, imgUrl, bgImgUrl }: CreatorSavedData) {
  const picture = (path: string | null) => path && { uri: `file://${path}` };
  return {
    ...NOTHING_CHOSEN,
    name: charName,
    description: charDesc,
    personality: charPersonality,
    scenario: charScenario,
    image: picture(imgUrl),
    backgroundImage: picture(bgImgUrl),
    chatBackgroundImage: picture(bgImgUrl),
    creator: '',
    greetings: [],
    tags: ['ai-generated'],
    voice: null,
    enableToolkit: false,
  };
}
