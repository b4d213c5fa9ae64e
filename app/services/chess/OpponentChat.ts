/*
 * Holds the banter with the opponent in a chat engine of its own and publishes the latest reply
 * and the loading progress. `start` replaces the previous engine and connects its callbacks to the
 * store; after that, `say` sends one message at a time, guarded by `isBusy`. Failures at any stage
 * go through `fail`, which ends the busy state and informs the owner. After `close`, failures are
 * no longer reported.
 */
import { createStore } from 'zustand/vanilla';
import type { Character } from '../../models/characters/Character.ts';
import { DEFAULT_PERSONA } from '../../models/User.ts';
import type { ChatService } from '../chat/ChatService.ts';
import { ChatServiceUtils } from '../chat/ChatServiceUtils.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';

interface OpponentChatState {
  /** The engine is loading or writing, and takes no messages. */
  isBusy: boolean;
  /** The engine has been ready at least once. */
  hasStarted: boolean;
  /** 0 to 1, while it loads. */
  progress: number;
  /** The character's latest message. */
  speech: string;
}

export const GREETING = 'Game on! You first!';
const PROMPT = [
  'Character description for {{char}}: {{personality}}',
  '',
  'In this conversation {{user}} and {{char}} is playing a game of chess. They engage in some trash talk and banter throughout the game.',
  '',
  "{{user}}: You'll never beat me at chess!",
  "{{char}}: Oh yeah? Game's on!",
  '{{user}}:',
].join('\n');

/** One line without digits, so that the character doesn't write moves. */
const GRAMMAR = 'root ::= [^\n0-9]+ "\n"';

/** The conversation with the character during a game. The moves are generated separately. */
export class OpponentChat {
  readonly state = createStore<OpponentChatState>(() => ({
    isBusy: false,
    hasStarted: false,
    progress: 0,
    speech: GREETING,
  }));
  private engine: ChatService | undefined;
  private isClosed = false;

  constructor(private readonly onFailure: (error: unknown) => void) {}

  /** False if the engine doesn't start. */
  async start(character: Character): Promise<boolean> {
    this.state.setState({ isBusy: true, progress: 0 });
    // The previous engine is disposed of before the next one loads, so this object never holds
    // two.
    this.release();
    try {
      const [setUp] = await UserSettingsService.getInferenceSettings();
      if (!setUp) throw new Error('No engine is set up yet.');
      const { name, personality } = character.charCard.data;
      // The personality is inserted by a function, because `replace` would interpret sequences
      // such as "$&" in a plain replacement string.
      const engine = await ChatServiceUtils.startREPL({
        sessionId: crypto.randomUUID(),
        isTemporary: true,
        promptCacheId: character.id,
        systemPrompt: ChatServiceUtils.replacePromptPlaceholders(
          PROMPT.replace('{{personality}}', () => personality),
          setUp.persona ?? DEFAULT_PERSONA,
          name,
          character.type,
        ),
        inferenceSettings: setUp,
        history: [],
        character,
        samplerPreset: await ChatServiceUtils.getSamplerSettings(),
        onReady: () => this.state.setState({ isBusy: false, hasStarted: true }),
      });
      // Stored before the check below, because `release` disposes of whatever is in this field.
      this.engine = engine;
      // `close` may have run during the loading, when there was no engine to release yet. Without
      // this check the new one would stay alive.
      if (this.isClosed) {
        this.release();
        return false;
      }
      // Each call brings the whole text so far, so it replaces the speech. Trimming also drops the
      // line break with which the grammar ends a reply.
      engine.onMessage((fullText) => this.state.setState({ speech: fullText.trim() }));
      engine.onProgress((progress) => this.state.setState({ progress }));
      engine.onError((message) => this.fail(new Error(message)));
      return true;
    } catch (error) {
      this.fail(error);
      return false;
    }
  }

  /** Returns false while the character is still writing. */
  say(text: string): boolean {
    const { engine } = this;
    if (!engine || this.state.getState().isBusy) return false;
    // Set before sending, so that a second `say` is refused. In this class only `onReady` and
    // `fail` set it back.
    this.state.setState({ isBusy: true });
    engine
      .sendMessage([{ role: 'user', msg: text, grammar: GRAMMAR, imgPath: null }])
      .catch((error) => this.fail(error));
    return true;
  }

  close(): void {
    this.isClosed = true;
    this.release();
  }

  private release(): void {
    // May be called repeatedly: the field is cleared, so an engine is disposed of only once from
    // here.
    this.engine?.dispose();
    this.engine = undefined;
  }

  private fail(error: unknown): void {
    if (this.isClosed) return;
    this.state.setState({ isBusy: false });
    this.onFailure(error);
  }
}
