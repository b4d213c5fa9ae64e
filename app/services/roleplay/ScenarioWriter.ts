import { createStore } from 'zustand/vanilla';
import { DEFAULT_PERSONA } from '../../models/User.ts';
import { drawKeywords, PLACES } from '../characters/creator/creatorSteps.ts';
import { replacePromptPlaceholders } from '../chat/prompts/placeholders.ts';
import { writeText } from '../chat/writeText.ts';
import { getFirstName, withoutThoughts } from '../utils/text.ts';
import type { SceneEditor } from './SceneEditor.ts';
import type { SceneEditorState } from './SceneEditorState.ts';
import { FEWEST_CHARACTERS } from './sceneChecks.ts';
import type { SceneCast } from './sceneSummary.ts';

const TEMPLATE = `Write the beginning of an engaging roleplay scenario between the following characters:

{{characters}}

Keywords for this roleplay: {{keywords}}. Keep it short, within one or two paragraphs.`;

interface ScenarioWish {
  keywords: string;
  /** What the model is asked. */
  template: string;
  isWriting: boolean;
}

/** Has the user's chat model write how the scene begins. */
export class ScenarioWriter {
  readonly state = createStore<ScenarioWish>(() => ({ keywords: '', template: TEMPLATE, isWriting: false }));
  private writing: AbortController | undefined;

  constructor(private readonly editor: SceneEditor) {}

  randomizeCharScenario(): void {
    this.state.setState({ keywords: drawKeywords(PLACES) });
  }

  /** True once the description is written or stopped. What the user had comes back when there is nothing else. */
  async generateScenario(): Promise<boolean> {
    const { editor } = this;
    const { engine, description: before } = editor.state.getState();
    if (!engine) return false;
    this.writing = new AbortController();
    const { signal: closed } = editor.closing;
    const signal = AbortSignal.any([closed, this.writing.signal]);
    const show = (description: string) => editor.state.setState({ description });
    let isWritten = false;
    await editor.whileBusy(async () => {
      const prompt = formatScenarioPrompt(this.state.getState(), editor.state.getState());
      show('');
      this.state.setState({ isWriting: true });
      try {
        const onPiece = (piece: string) => show(editor.state.getState().description + piece);
        show(await writeText({ engine, prompt, onPiece, signal }));
        isWritten = true;
      } finally {
        this.state.setState({ isWriting: false });
        if (closed.aborted || !withoutThoughts(editor.state.getState().description)) show(before);
      }
    });
    return isWritten;
  }

  /** What the model has written so far is enough. */
  stop(): void {
    this.writing?.abort();
  }
}

export const canGenerateScenario = ({ basicMode, basicCharacters, participants }: SceneCast): boolean =>
  (basicMode ? basicCharacters : participants).length >= FEWEST_CHARACTERS;

type Cast = SceneCast & Pick<SceneEditorState, 'engine'>;

/** The whole text that the model gets. */
export function formatScenarioPrompt({ template, keywords }: Omit<ScenarioWish, 'isWriting'>, cast: Cast): string {
  const { engine } = cast;
  if (!engine) return template;
  const { input_prefix, input_suffix } = engine.promptSettings;
  const filled = template
    .replaceAll('{{keywords}}', () => keywords)
    .replaceAll('{{characters}}', () => introduce(cast).join('\n\n'));
  return input_prefix + filled + input_suffix;
}

const introduce = ({ basicMode, basicCharacters, participants }: SceneCast): string[] =>
  basicMode
    ? basicCharacters.map(({ name, description }) =>
        replacePromptPlaceholders(`${getFirstName(name)}: ${description}`, DEFAULT_PERSONA, name, 'roleplay'),
      )
    : participants.map(({ type, charCard: { data } }) => {
        const text = `${getFirstName(data.name)}: ${data.description}. ${data.personality}`;
        return replacePromptPlaceholders(text, DEFAULT_PERSONA, data.name, type);
      });
