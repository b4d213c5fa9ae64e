import type { ChatService } from '../ChatService.ts';
import type { ChatMessage } from './ChatSessionState.ts';
import type { MessageSaver } from './MessageSaver.ts';
import type { Replies } from './Replies.ts';
import type { SessionCore } from './SessionCore.ts';
import type { SessionEngine } from './SessionEngine.ts';
import type { TurnTaking } from './TurnTaking.ts';

/** The versions of the newest reply: writing another one, and the one that counts. */
export class Versions {
  constructor(
    private readonly core: SessionCore,
    private readonly saver: MessageSaver,
    private readonly engine: SessionEngine,
    private readonly turnTaking: TurnTaking,
    private readonly replies: Replies,
  ) {}

  /** The text on show, when the engine doesn't know it as its last reply. */
  getChosenLastMessage(): string | null {
    const newest = this.core.state.entries[0];
    if (!newest || newest.characterId === 'user') return null;
    const chosen = this.textOnShow(newest);
    return chosen === this.engine.lastReply ? null : chosen;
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
    return chosen;
  }

  async regenerate(): Promise<void> {
    const newest = this.newestReply();
    if (!newest) return;
    const { alternatives } = this.core.state;
    await this.write(newest, '', [newest.message, ...alternatives], (service) => service.regenLastMessage());
  }

  async continueReply(): Promise<void> {
    const newest = this.newestReply();
    if (!newest) return;
    const prefix = this.textOnShow(newest);
    await this.write(newest, prefix, this.core.state.alternatives, (service) => service.continueLastMessage(prefix));
  }

  private newestReply(): ChatMessage | undefined {
    const { modelHasControl, loading, entries } = this.core.state;
    const newest = entries[0];
    return modelHasControl || loading || newest?.characterId === 'user' ? undefined : newest;
  }

  private textOnShow(newest: ChatMessage): string {
    const { alternatives, chosenPage } = this.core.state;
    return alternatives[chosenPage - 1] ?? newest.message;
  }

  /** The stored reply keeps its place until the new one has a text. */
  private async write(
    newest: ChatMessage,
    start: string,
    alternatives: readonly string[],
    request: (service: ChatService) => Promise<void>,
  ): Promise<void> {
    const { core } = this;
    const { key, memory, lorebookContext, characterId } = newest;
    const streaming = { ...core.newMessage(characterId, start), id: 0, key, memory, lorebookContext };
    const earlier = { entry: newest, alternatives: core.state.alternatives };
    this.saver.renew(newest);
    this.replies.expect(streaming, earlier);
    core.set({ streaming, alternatives, chosenPage: 0, entries: core.state.entries.slice(1) });
    try {
      await this.turnTaking.passControlToVeyra();
      await this.engine.ask(request);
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
