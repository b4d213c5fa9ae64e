import { createStore } from 'zustand/vanilla';
import { SCENARIO_KEYWORDS } from '../../models/SDModels.ts';
import { DEFAULT_PERSONA } from '../../models/User.ts';
import { drawKeywords } from '../characters/creator/creatorSteps.ts';
import { replacePromptPlaceholders } from '../chat/prompts/placeholders.ts';
import { writeText } from '../chat/writeText.ts';
import { getFirstName } from '../utils/text.ts';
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
}

/** Has the user's chat model write how the scene begins. */
export class ScenarioWriter {
  readonly state = createStore<ScenarioWish>(() => ({ keywords: '', template: TEMPLATE }));

  constructor(private readonly editor: SceneEditor) {}

  randomizeCharScenario(): void {
    this.state.setState({ keywords: drawKeywords(SCENARIO_KEYWORDS) });
  }

  /** True once the description is written. What the user had comes back when there is nothing else. */
  async generateScenario(): Promise<boolean> {
    const { editor } = this;
    const { engine, description: before } = editor.state.getState();
    if (!engine) return false;
    const { signal } = editor.closing;
    const show = (description: string) => editor.state.setState({ description });
    let isWritten = false;
    await editor.whileBusy(async () => {
      const prompt = formatScenarioPrompt(this.state.getState(), editor.state.getState());
      show('');
      try {
        const onPiece = (piece: string) => show(editor.state.getState().description + piece);
        show(await writeText({ engine, prompt, onPiece, signal }));
        isWritten = true;
      } finally {
        if (signal.aborted || !editor.state.getState().description.trim()) show(before);
      }
    });
    return isWritten;
  }
}

export const canGenerateScenario = ({ basicMode, basicCharacters, participants }: SceneCast): boolean =>
  (basicMode ? basicCharacters : participants).length >= FEWEST_CHARACTERS;

type Cast = SceneCast & Pick<SceneEditorState, 'engine'>;

/** The whole text that the model gets. */
export function formatScenarioPrompt({ template, keywords }: ScenarioWish, cast: Cast): string {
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
