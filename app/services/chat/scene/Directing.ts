/*
 * Runs the turns of a scene. A written line is only stored and marked `unsent`; the engine gets it
 * together with the next request for a model's line. Such a request sets `streaming`, `onPiece`
 * lets it grow, and `endTurn` moves it into `entries` and gives the turn back. `entries` runs from
 * newest to oldest, so index 0 is the latest line. Failures end in an alert, and a written text
 * returns to the input.
 */
import { isVisible } from '../../utils/text.ts';
import { BACKGROUND_SHARE, cutToFit } from '../context/contextRoom.ts';
import { replacePromptPlaceholders } from '../prompts/placeholders.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { unloadOlder } from '../turns/olderMessages.ts';
import { storeScene } from './openScene.ts';
import type { SceneCore } from './SceneCore.ts';
import type { SceneVoices } from './SceneVoices.ts';
import { askForLine, endWithSentence, RANDOM_PARTICIPANT, readLine, writeLine } from './script.ts';

/** Adds lines to the scene: the user writes a line for a speaker, or lets the model write the speaker's next one. */
export class Directing {
  /**
   * Blocks a second send while a line is being stored, since `addLine` doesn't leave the user's
   * turn.
   */
  private isAdding = false;
  /** The model has finished its line, or the user has stopped it. Otherwise it was cut at the limit. */
  private isLineDone = false;

  constructor(
    private readonly core: SceneCore,
    private readonly voices: SceneVoices,
  ) {}

  async sendMessage(text: string, speakerId: string): Promise<void> {
    if (this.core.state.phase !== "user's turn" || this.isAdding) return;
    if (isVisible(text)) await this.addLine(text, speakerId);
    else await this.requestLine(speakerId);
  }

  stopGenerating(): Promise<void> {
    // The flag is set before the engine is asked to stop, so that `endTurn` keeps the stopped text
    // as it is and doesn't shorten it to a whole sentence.
    this.core.move('stop pressed');
    this.isLineDone = true;
    this.voices.stopSpeaking();
    return this.core.engine.stopGenerating();
  }

  /**
   * Unsent lines up to the moment `startedFrom` count as known to the engine. If that is 100, a
   * line from 90 is marked as sent and one from 110 waits for the next request.
   */
  onLoaded(): void {
    const { phase, entries } = this.core.state;
    if (phase !== "user's turn") return;
    // Later lines were stored while the engine was loading.
    this.markAsSent(entries.filter(({ unsent, timestamp }) => unsent && timestamp <= this.core.startedFrom));
    this.core.passTurnToUser();
  }

  /**
   * `reply` is the whole text so far, not just the new piece, so the line is read afresh each
   * time.
   */
  onPiece(reply: string): void {
    const { core } = this;
    const { streaming } = core.state;
    if (!streaming) return;
    this.voices.follow(reply);
    // The grammar ends a line with a line break.
    this.isLineDone ||= reply.trimStart().includes('\n');
    const speaker = core.cast.participants.find(({ id }) => id === streaming.characterId);
    const message = readLine(streaming.characterId, reply, speaker?.charCard.data.name);
    // A piece may leave the readable line unchanged; then there is nothing to show or save.
    if (message === streaming.message) return;
    const grown = { ...streaming, message };
    core.set({ streaming: grown });
    core.saver.saveSoon(grown);
    core.vibrate('piece');
  }

  onReplyEnd(): void {
    this.endTurn();
    unloadOlder(this.core);
  }

  /** The text that has arrived stays. */
  endTurn(): void {
    const { core } = this;
    const { phase, streaming, entries } = core.state;
    // The end of a reply, a lost engine and a failed request all lead here, so a call outside the
    // model's turn must do nothing.
    if (!isModelsTurn(phase)) return;
    core.set({ streaming: null });
    if (streaming?.message) {
      const { characterId, message } = streaming;
      // Only a line that ran into the length limit is shortened to its last sentence. One that
      // ended with a line break or was stopped stays whole.
      const isCut = core.isLengthLimited && !this.isLineDone;
      const line = isCut ? { ...streaming, message: endWithSentence(characterId, message) } : streaming;
      core.set({ entries: [line, ...entries] });
      void core.saver.saveNow(line);
    }
    this.voices.endLine();
    core.passTurnToUser();
  }

  private async addLine(text: string, speakerId: string): Promise<void> {
    const { core } = this;
    this.isAdding = true;
    // The input is emptied before the slow steps; if one of them fails, `putBack` returns the
    // text.
    core.set({ inputText: '' });
    core.draft.send(text, '');
    try {
      const lorebookContext = await this.findContext(text, speakerId);
      const written = { ...core.newMessage(speakerId, writeLine(speakerId, text)), lorebookContext, unsent: true };
      // With the first line the scene itself is stored, and before the line.
      if (!core.state.entries.length) await storeScene(core);
      const line = await core.storeSent(written);
      core.set({ entries: [line, ...core.state.entries] });
    } catch (error) {
      core.putBack(text);
      core.alert('Error sending message', error);
    } finally {
      this.isAdding = false;
    }
  }

  private async requestLine(wanted: string): Promise<void> {
    const { core } = this;
    let problem = 'Error sending message';
    this.isLineDone = false;
    core.move('turn begun');
    core.vibrate('turn');
    try {
      // Inside the `try`, because `pickSpeaker` throws when nobody is left to choose.
      const speakerId = wanted === RANDOM_PARTICIPANT ? this.pickSpeaker() : wanted;
      const { entries } = core.state;
      const lorebookContext = entries[0] ? await this.findContext(entries[0].message, speakerId) : null;
      if (!entries.length) await storeScene(core);
      // The chat may have been closed during the waits above, and then no line should begin.
      if (core.isClosed) return;
      problem = 'REPL error';
      // Reversed into the order of speaking: from the entries [C unsent, B unsent, A] the engine
      // gets B, then C.
      const unsent = entries.filter((line) => line.unsent).reverse();
      const { text, grammar } = askForLine(speakerId, unsent, core.cast, lorebookContext);
      if (core.state.speaksResponses) this.voices.beginLine(core.findSpeaker(speakerId));
      // Must be set before the engine is asked, since `onPiece` ignores text while nothing is
      // streaming.
      core.set({ streaming: { ...core.newMessage(speakerId), lorebookContext } });
      // Lines are marked only after the message was sent. If sending fails they stay unsent and go
      // along with the next request.
      const isAsked = await core.engine.ask(async (service) => {
        const lines = unsent.map(({ message }) => message);
        await service.sendRawMessage(text, grammar, lines);
        this.markAsSent(unsent);
      });
      if (!isAsked) this.endTurn();
    } catch (error) {
      // An error while the user is stopping the reply is not worth an alert, but the turn still
      // has to end.
      if (core.state.phase !== 'stopping') core.alert(problem, error);
      this.endTurn();
    }
  }

  private pickSpeaker(): string {
    const { state, params } = this.core;
    // Whoever spoke last is left out. In an empty scene everybody can be picked.
    const others = params.participants.filter(({ id }) => id !== state.entries[0]?.characterId);
    const picked = others[Math.floor(Math.random() * others.length)];
    if (!picked) throw new Error('Nobody else in this scene can speak.');
    return picked.id;
  }

  /** Finds passages of the scene's documents that fit a line. */
  private async findContext(line: string, speakerId: string): Promise<string | null> {
    const { core } = this;
    const { type, charCard } = core.findSpeaker(speakerId);
    // Unsent lines carry passages the engine hasn't received yet. Without this check the same
    // passage could be added to two waiting lines.
    const isWaiting = (text: string) =>
      core.state.entries.some((one) => one.unsent && one.lorebookContext?.includes(text));
    const found = await core.helpers.references?.getContext(line, {
      fill: (text) => replacePromptPlaceholders(text, core.persona, charCard.data.name, type),
      hasInContext: (text) => core.engine.hasInContext(text) || isWaiting(text),
    });
    const text = found?.map(({ content }) => content).join(' ');
    // Null when the scene has no documents or nothing fits. Otherwise the passages may take only a
    // share of the room for talk.
    return text ? cutToFit(text, core.engine.talkRoom * BACKGROUND_SHARE) : null;
  }

  private markAsSent(lines: readonly ChatMessage[]): void {
    for (const { key } of lines) this.core.change(key, { unsent: false });
  }
}
