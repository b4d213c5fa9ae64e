import { createStore } from 'zustand/vanilla';
import { CHAR_DESCRIPTION_KEYWORDS, SCENARIO_KEYWORDS } from '../../../models/SDModels.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import { pickRandomKeywords } from '../../characters/creator/creatorSteps.ts';
import { formatRequest } from '../../chat/prompts/promptTexts.ts';
import { writeText } from '../../chat/writeText.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import type { PictureStudio } from '../studio/PictureStudio.ts';

const SCENE_TEMPLATE = `Write a short description for scene taking inspiration from the following keywords (you don't have to use all keywords). Write only one paragraph:

{{keywords}}`;
const CHARACTER_TEMPLATE = `Write a short character description for a character named {{char}} taking inspiration from the following keywords (you don't have to use all keywords). Describe only the physical appearance of the character. Write only one paragraph:

{{keywords}}`;

interface PromptWriterState {
  keywords: string;
  /** Describes a character instead of a scene. */
  isCharacterFocused: boolean;
  characterName: string;
  /** The request to the model, with placeholders. */
  template: string;
  /** Null until it is loaded. Until then nothing can be generated. */
  engine: InferenceSettings | null;
  isWriting: boolean;
}

/** Writes the image prompt with the user's chat model. */
export class PromptWriter {
  readonly state = createStore<PromptWriterState>(() => ({
    keywords: '',
    isCharacterFocused: false,
    characterName: '',
    template: SCENE_TEMPLATE,
    engine: null,
    isWriting: false,
  }));

  private writing: AbortController | undefined;

  constructor(private readonly studio: PictureStudio) {}

  async open(): Promise<void> {
    const [engine] = await UserSettingsService.getInferenceSettings();
    this.state.setState({ engine });
  }

  randomisePromptKeywords(): void {
    const { isCharacterFocused } = this.state.getState();
    this.state.setState({
      keywords: pickRandomKeywords(isCharacterFocused ? CHAR_DESCRIPTION_KEYWORDS : SCENARIO_KEYWORDS),
    });
  }

  focusOnCharacter(isCharacterFocused: boolean): void {
    this.state.setState({ isCharacterFocused, template: isCharacterFocused ? CHARACTER_TEMPLATE : SCENE_TEMPLATE });
  }

  /** Returns whether a prompt was written. */
  async generatePrompt(): Promise<boolean> {
    const { studio } = this;
    let isWritten = false;
    if (!this.state.getState().engine) return isWritten;
    await studio.whileBusy(async () => {
      const before = studio.state.getState().prompt;
      const onText = (prompt: string) => studio.state.setState({ prompt: prompt || before });
      const writing = new AbortController();
      this.writing = writing;
      this.state.setState({ isWriting: true });
      try {
        const asked = this.state.getState();
        const promptFor = (engine: InferenceSettings) => formatGenPromptPreview({ ...asked, engine });
        onText(await writeText({ promptFor, onText, signal: writing.signal }));
        isWritten = true;
      } catch (error) {
        tellError(error);
      }
      this.state.setState({ isWriting: false });
      // Stored only at the end, so that the previous prompt is restored after an interruption.
      studio.changePrompt(studio.state.getState().prompt);
    });
    return isWritten;
  }

  /** Stops generating, and keeps the text so far. */
  stop(): void {
    this.writing?.abort();
  }
}

/** The complete prompt for the model. */
export function formatGenPromptPreview({ template, keywords, characterName, engine }: PromptWriterState): string {
  const filled = template.replaceAll('{{keywords}}', () => keywords).replaceAll('{{char}}', () => characterName);
  return formatRequest(engine, filled);
}
