import type { ChatService } from '../ChatService.ts';
import type { ChatEngine } from '../turns/ChatEngine.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { MessageSaver } from '../turns/MessageSaver.ts';
import type { Replies } from './Replies.ts';
import type { SessionCore } from './SessionCore.ts';
import type { TurnTaking } from './TurnTaking.ts';

/** The versions of the newest reply: writing another one, and the one that counts. */
export class Versions {
  constructor(
    private readonly core: SessionCore,
    private readonly saver: MessageSaver,
    private readonly engine: ChatEngine,
    private readonly turnTaking: TurnTaking,
    private readonly replies: Replies,
  ) {}

  /** The text on show, when the engine doesn't know it as its last reply. */
  getChosenLastMessage(): string | null {
    const newest = this.core.state.entries[0];
    if (!newest || newest.characterId === 'user') return null;
    const chosen = this.textOnShow(newest);
    return chosen === this.core.lastReply ? null : chosen;
  }

  /** The version on show becomes the reply that is answered; the others go. Gives it when the engine must learn it. */
  takeChosen(): string | null {
    const { core } = this;
    const chosen = this.getChosenLastMessage();
    const [newest, ...older] = core.state.entries;
    core.set({ alternatives: [], chosenPage: 0 });
    if (newest && chosen !== null && chosen !== newest.message) {
      const entry = withText(newest, chosen);
      core.set({ entries: [entry, ...older] });
      this.saver.saveNow(entry);
    }
    // From the store it learns the chosen one.
    return chosen !== null && this.forgetsUnseen() ? null : chosen;
  }

  async regenerate(): Promise<void> {
    const newest = this.newestReply();
    if (!newest) return;
    const { id, key, memory, lorebookContext, characterId } = newest;
    const streaming = { ...this.core.newMessage(characterId), id, key, memory, lorebookContext };
    const alternatives = [newest.message, ...this.core.state.alternatives];
    this.core.helpers.voice?.hush();
    await this.write(newest, streaming, alternatives, (service) => service.regenLastMessage());
  }

  async continueReply(): Promise<void> {
    const newest = this.newestReply();
    if (!newest) return;
    const message = this.textOnShow(newest);
    const streaming = { ...newest, message, displayMsg: null };
    const { alternatives } = this.core.state;
    await this.write(newest, streaming, alternatives, (service) => service.continueLastMessage(message));
  }

  /** True when the engine's last reply isn't the one on show: it starts anew with its next turn. */
  private forgetsUnseen(): boolean {
    const { isEngineAhead } = this.replies;
    if (isEngineAhead) this.engine.unloadChat();
    return isEngineAhead;
  }

  private newestReply(): ChatMessage | undefined {
    const { phase, entries } = this.core.state;
    const newest = entries[0];
    return phase === "user's turn" && newest?.characterId !== 'user' ? newest : undefined;
  }

  private textOnShow(newest: ChatMessage): string {
    const { alternatives, chosenPage } = this.core.state;
    return alternatives[chosenPage - 1] ?? newest.message;
  }

  private async write(
    newest: ChatMessage,
    streaming: ChatMessage,
    alternatives: readonly string[],
    request: (service: ChatService) => Promise<void>,
  ): Promise<void> {
    const { core } = this;
    this.forgetsUnseen();
    this.replies.expect(streaming, { entry: newest, alternatives: core.state.alternatives });
    core.set({ streaming, alternatives, chosenPage: 0, entries: core.state.entries.slice(1) });
    try {
      this.turnTaking.passControlToVeyra();
      if (!(await this.engine.ask(request))) this.replies.breakOff();
    } catch (error) {
      core.alert('Error', error);
      this.replies.breakOff();
    }
  }
}

/** The text also takes the place of a translation. */
export function withText(entry: ChatMessage, text: string): ChatMessage {
  return { ...entry, message: text, displayMsg: text };
}
