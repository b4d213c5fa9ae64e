import { isVisible } from '../../utils/text.ts';
import type { ChatEngine } from '../turns/ChatEngine.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { Draft } from '../turns/Draft.ts';
import type { MessageSaver } from '../turns/MessageSaver.ts';
import { letGoOlder } from '../turns/olderMessages.ts';
import type { SceneCore } from './SceneCore.ts';
import type { SceneVoices } from './SceneVoices.ts';
import { askForLine, endWithSentence, RANDOM_PARTICIPANT, readLine, writeLine } from './script.ts';

/** How the scene gets its lines: the user writes one for somebody, or asks somebody for one. */
export class Directing {
  /** While the user reads further up, no loaded line is let go. */
  isReadingOlder = false;
  /** A written line is on its way into the scene. */
  private isAdding = false;

  constructor(
    private readonly core: SceneCore,
    private readonly draft: Draft,
    private readonly saver: MessageSaver,
    private readonly engine: ChatEngine,
    private readonly voices: SceneVoices,
  ) {}

  async sendMessage(text: string, speakerId: string): Promise<void> {
    if (this.core.state.phase !== "user's turn" || this.isAdding) return;
    if (isVisible(text)) await this.addLine(text, speakerId);
    else await this.requestLine(speakerId);
  }

  stopGenerating(): Promise<void> {
    this.core.move('stop pressed');
    this.voices.hush();
    return this.engine.stopGenerating();
  }

  hearLoaded(): void {
    const { phase, entries } = this.core.state;
    if (phase !== "user's turn") return;
    // It has read all that is stored.
    this.markAsSent(entries.filter(({ unsent }) => unsent));
    this.core.passTurnToUser();
  }

  hearPiece(reply: string): void {
    const { core } = this;
    const { streaming } = core.state;
    if (!streaming) return;
    this.voices.follow(reply);
    const message = readLine(streaming.characterId, reply);
    if (message === streaming.message) return;
    const grown = { ...streaming, message };
    core.set({ streaming: grown });
    this.saver.saveSoon(grown);
    core.vibrate('piece');
  }

  hearReplyEnd(): void {
    this.endTurn();
    if (!this.isReadingOlder) letGoOlder(this.core);
  }

  /** What there is of the line stays. */
  endTurn(): void {
    const { core } = this;
    const { phase, streaming, entries } = core.state;
    if (!isModelsTurn(phase)) return;
    core.set({ streaming: null });
    if (streaming?.message) {
      const { characterId, message } = streaming;
      const line = core.isLengthLimited ? { ...streaming, message: endWithSentence(characterId, message) } : streaming;
      core.set({ entries: [line, ...entries] });
      void this.saver.saveNow(line);
    }
    this.voices.endLine();
    core.passTurnToUser();
  }

  private async addLine(text: string, speakerId: string): Promise<void> {
    const { core, draft } = this;
    this.isAdding = true;
    core.set({ inputText: '' });
    try {
      const lorebookContext = await this.findContext(text);
      const written = { ...core.newMessage(speakerId, writeLine(speakerId, text)), lorebookContext, unsent: true };
      const line = await this.saver.insert(written);
      core.set({ entries: [line, ...core.state.entries] });
      draft.sent({ text, image: null }, core.state.inputText).catch(console.warn);
    } catch (error) {
      const later = core.state.inputText;
      core.set({ inputText: later ? `${text}\n${later}` : text });
      draft.change(core.state.inputText);
      core.alert('Error sending message', error);
    } finally {
      this.isAdding = false;
    }
  }

  private async requestLine(wanted: string): Promise<void> {
    const { core } = this;
    let problem = 'Error sending message';
    core.move('turn begun');
    core.vibrate('turn');
    try {
      const speakerId = wanted === RANDOM_PARTICIPANT ? this.pickSpeaker() : wanted;
      const { entries, speaksResponses } = core.state;
      const lorebookContext = await this.findContext(entries[0]?.message ?? '');
      problem = 'REPL error';
      const unsent = entries.filter((line) => line.unsent).reverse();
      const { text, grammar } = askForLine(speakerId, unsent, core.params.participants, core.persona);
      if (speaksResponses) this.voices.beginLine(core.findSpeaker(speakerId));
      core.set({ streaming: { ...core.newMessage(speakerId), lorebookContext } });
      const isAsked = await this.engine.ask(async (service) => {
        await service.sendRawMessage(text, grammar);
        this.markAsSent(unsent);
      }, unsent);
      if (!isAsked) this.endTurn();
    } catch (error) {
      if (core.state.phase !== 'stopping') core.alert(problem, error);
      this.endTurn();
    }
  }

  private pickSpeaker(): string {
    const { state, params } = this.core;
    const others = params.participants.filter(({ id }) => id !== state.entries[0]?.characterId);
    const picked = others[Math.floor(Math.random() * others.length)];
    if (!picked) throw new Error('Nobody else in this scene can speak.');
    return picked.id;
  }

  /** What the scene's documents say about a line. */
  private async findContext(line: string): Promise<string | null> {
    const found = line ? await this.core.helpers.references?.getContext(line) : null;
    return found?.map(({ content }) => content).join(' ') || null;
  }

  private markAsSent(lines: readonly ChatMessage[]): void {
    for (const { key } of lines) this.core.change(key, { unsent: false });
  }
}
