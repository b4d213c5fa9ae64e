/*
 * Fills a request template with the cast and keywords of a scene and streams the model's answer
 * into the scene's description. The description, cast and engine belong to the editor's state;
 * only keywords, template and the writing flag are kept here. `generateScenario` runs inside the
 * editor's `whileBusy`, so it can't overlap with the generation of a picture.
 */
import { createStore } from 'zustand/vanilla';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../models/User.ts';
import { PLACES, pickRandomKeywords } from '../characters/creator/creatorSteps.ts';
import { replacePromptPlaceholders } from '../chat/prompts/placeholders.ts';
import { formatRequest } from '../chat/prompts/promptTexts.ts';
import { writeText } from '../chat/writeText.ts';
import { getFirstName } from '../utils/text.ts';
import type { SceneEditor } from './SceneEditor.ts';
import type { SceneEditorState } from './SceneEditorState.ts';
import { MIN_CHARACTERS } from './sceneChecks.ts';
import type { SceneCast } from './sceneSummary.ts';

const TEMPLATE = `Write the beginning of an engaging roleplay scenario between the following characters:

{{characters}}

Keywords for this roleplay: {{keywords}}. Keep it short, within one or two paragraphs.`;

interface ScenarioWriterState {
  keywords: string;
  /** The request to the model, with placeholders. */
  template: string;
  isWriting: boolean;
}

/** Writes the description of a scene with the user's chat model. */
export class ScenarioWriter {
  readonly state = createStore<ScenarioWriterState>(() => ({ keywords: '', template: TEMPLATE, isWriting: false }));
  private writing: AbortController | undefined;

  constructor(private readonly editor: SceneEditor) {}

  randomizeCharScenario(): void {
    this.state.setState({ keywords: pickRandomKeywords(PLACES) });
  }

  /** Returns true if a text was written. Without a result, the previous description is restored. */
  async generateScenario(): Promise<boolean> {
    const { editor } = this;
    const { engine: isReady, description: before } = editor.state.getState();
    if (!isReady) return false;
    // Each run needs a new controller, because an aborted one stays aborted and would cancel the
    // next run at once.
    this.writing = new AbortController();
    const { signal: closed } = editor.closing;
    // Either signal ends the request. `closed` is also kept by itself, because only closing the
    // screen brings back the old description below.
    const signal = AbortSignal.any([closed, this.writing.signal]);
    const show = (description: string) => editor.state.setState({ description });
    let isWritten = false;
    await editor.whileBusy(async () => {
      // Read once, so later edits of the keywords or the cast don't change a request that is under
      // way. Only the engine is replaced, by the one `writeText` passes in.
      const [written, cast] = [this.state.getState(), editor.state.getState()];
      const promptFor = (engine: InferenceSettings) => formatScenarioPrompt(written, { ...cast, engine });
      this.state.setState({ isWriting: true });
      try {
        // An empty text shows the previous description instead: with 'A' before, '' shows 'A' and
        // 'It is' shows 'It is'.
        const onText = (text: string) => show(text || before);
        onText(await writeText({ promptFor, onText, signal }));
        // Not reached if `writeText` throws. `whileBusy` then handles the error, and the method
        // returns false.
        isWritten = true;
      } finally {
        this.state.setState({ isWriting: false });
        // The unsaved draft is taken from this state, so a half-written text must not stay in it
        // when the screen closes.
        if (closed.aborted) show(before);
      }
    });
    return isWritten;
  }

  /** Stops generating, and keeps the text so far. */
  stop(): void {
    this.writing?.abort();
  }
}

/**
 * Only the list of the current mode counts. Basic characters don't help while the scene is in
 * library mode without participants.
 */
export const canGenerateScenario = ({ basicMode, basicCharacters, participants }: SceneCast): boolean =>
  (basicMode ? basicCharacters : participants).length >= MIN_CHARACTERS;

type Cast = SceneCast & Pick<SceneEditorState, 'engine'>;

/** The complete prompt for the model. */
export function formatScenarioPrompt(
  { template, keywords }: Omit<ScenarioWriterState, 'isWriting'>,
  cast: Cast,
): string {
  if (!cast.engine) return template;
  // The replacements are functions because a replacement string would give `$&` and similar
  // sequences in the user's text a special meaning. Keywords are filled in first, so
  // `{{characters}}` typed as a keyword is replaced as well.
  const filled = template
    .replaceAll('{{keywords}}', () => keywords)
    .replaceAll('{{characters}}', () => describeCharacters(cast).join('\n\n'));
  return formatRequest(cast.engine, filled);
}

const describeCharacters = ({ basicMode, basicCharacters, participants }: SceneCast): string[] =>
  basicMode
    ? basicCharacters.map(({ name, description }) =>
        replacePromptPlaceholders(`${getFirstName(name)}: ${description}`, DEFAULT_PERSONA, name, 'roleplay'),
      )
    : participants.map(({ type, charCard: { data } }) => {
        const text = `${getFirstName(data.name)}: ${data.description}. ${data.personality}`;
        return replacePromptPlaceholders(text, DEFAULT_PERSONA, data.name, type);
      });
