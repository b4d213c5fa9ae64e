import { SONG_LINK_BASE } from '../../../config/services.ts';
import type { AgentExecutionContext, RecalledMemory, ToolResult } from '../context/contextSources.ts';
import { cutToFit } from '../context/cutToFit.ts';
import { outputText } from '../context/tools.ts';
import type { ChatEngine } from '../turns/ChatEngine.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { MessageSaver } from '../turns/MessageSaver.ts';
import { letGoOlder } from '../turns/olderMessages.ts';
import { endOfRequest, type Request, unansweredPart } from '../turns/replyMarks.ts';
import { replaceWords, splitMessage } from '../turns/splitMessage.ts';
import { type Painting, paints } from './Painting.ts';
import type { SessionCore } from './SessionCore.ts';
import type { TurnTaking } from './TurnTaking.ts';

/** Agents may have their own results answered so often for one message. */
const MOST_FOLLOW_UPS = 10;

/** The newest reply as it was, while another version of it is being written. */
export interface EarlierVersion {
  entry: ChatMessage;
  alternatives: readonly string[];
}

interface Reply {
  /** "" for one that is heard, but neither shown nor stored. */
  key: string;
  /** Grows with every piece. */
  text: string;
  /** Where the engine's own text begins. */
  start: number;
  /** A complete request stands in it: what the engine still says is dropped. */
  isCut: boolean;
  /** It is more than blanks. Looked for only until it is: a long text takes its time. */
  hasWords: boolean;
  earlier?: EarlierVersion;
  /** The user has stopped it: nobody acts on it. */
  isStopped: boolean;
  /** Replies before it that the agents have answered. */
  followUps: number;
  /** Settled when all of it is translated. */
  translated?: Promise<void>;
}

const newReply = (key: string, text = ''): Reply => ({
  key,
  text,
  start: text.length,
  isCut: false,
  hasWords: false,
  isStopped: false,
  followUps: 0,
});

/** The model's turn: a reply from its first piece to the moment when the user has the word again. */
export class Replies {
  recalledMemory: RecalledMemory | null = null;
  referenceText: string | null = null;
  /** Loaded messages stay, however many they are. */
  isReadingOlder = false;
  /** The engine's last reply was only heard: it knows more than the chat shows. */
  isEngineAhead = false;
  private reply: Reply | undefined;
  private readonly openedLinks = new Set<string>();

  constructor(
    private readonly core: SessionCore,
    private readonly saver: MessageSaver,
    private readonly engine: ChatEngine,
    private readonly turnTaking: TurnTaking,
    private readonly painting: Painting,
  ) {}

  /** A reply is expected in `streaming`, which may hold its beginning already. */
  expect({ key, message }: ChatMessage, earlier?: EarlierVersion): void {
    this.reply = { ...newReply(key, message), earlier };
  }

  /** A reply is expected that is only to be heard. */
  expectUnseen(): void {
    this.reply = newReply('');
  }

  onPiece(piece: string): void {
    const { core, reply } = this;
    if (!reply || reply.isCut) return;
    this.turnTaking.clearStatuses();
    reply.text += piece;
    const end = endOfRequest(reply.text, reply.start, this.answeredRequests());
    if (end !== undefined) {
      reply.text = reply.text.slice(0, end);
      reply.isCut = true;
      this.engine.stopGenerating().catch(console.error);
    }
    const { streaming } = core.state;
    if (core.helpers.replyTranslator) this.translate(reply);
    else {
      if (streaming) core.set({ streaming: { ...streaming, message: reply.text } });
      core.helpers.voice?.follow(reply.text, reply.start);
    }
    if (streaming) this.saveGrowing(reply, core.state.streaming ?? streaming);
    core.vibrate('piece');
  }

  /** What has arrived stays, and nobody acts on it. The end follows as always. */
  stopGenerating(): Promise<void> {
    this.core.move('stop pressed');
    if (this.reply) this.reply.isStopped = true;
    this.core.agentsWork.abort();
    this.painting.stop();
    this.core.helpers.voice?.hush();
    return this.engine.stopGenerating();
  }

  /** The engine is ready again, also after a stop. */
  async onReplyEnd(): Promise<void> {
    const { core, reply } = this;
    this.endSpeech();
    try {
      if (reply?.text && !reply.isStopped) await this.finish(reply);
      else this.end(null);
    } catch (error) {
      core.alert('Error in onReplReady', error);
      if (isModelsTurn(core.state.phase)) this.end(null);
    }
  }

  /** The rest of the reply won't come. What has arrived stays; an earlier version stays the reply. */
  breakOff(): void {
    const { reply } = this;
    if (!isModelsTurn(this.core.state.phase)) return;
    this.endSpeech();
    if (isNewVersion(reply)) this.bringBack(reply.earlier, reply.text);
    this.end(null, false);
  }

  agentContext(isOutput: boolean): AgentExecutionContext {
    const { core } = this;
    return {
      chatHistory: core.state.entries.map(({ characterId, message }) => ({
        fromUser: characterId === 'user',
        message,
      })),
      abortSignal: core.restartAgentsWork(),
      is_output: isOutput,
      is_voice_mode: core.state.voice.isOn,
      characterId: core.params.character.id,
      sessionId: core.sessionId,
    };
  }

  collectMemories(): void {
    const { helpers, sessionId, params, persona, collectsMemories } = this.core;
    if (!collectsMemories) return;
    helpers.memories
      ?.createNewMemoriesForSession(sessionId, persona, params.character)
      .catch((error) => console.warn('No memories were collected:', error));
  }

  private endSpeech(): void {
    const { reply } = this;
    if (reply) this.core.helpers.voice?.endReply(reply.text, reply.start, reply.translated);
  }

  private async finish(reply: Reply): Promise<void> {
    const { core } = this;
    const text = unansweredPart(reply.text, reply.start);
    const result = await this.askAgents(reply, text);
    if (result === 'goes on' || core.isClosed) return;
    // The user may have stopped it while they were at work.
    if (core.state.phase === 'stopping') return this.end(null);
    const painted = reply.key ? await this.painting.paintReply(reply.key, text) : undefined;
    await this.openSong();
    this.end(painted ?? result?.imgPath ?? null);
    if (painted !== undefined) await this.engine.startAgain();
  }

  /** Commits what there is, and gives the user the word. */
  private end(imgPath: string | null, hasReplied = true): void {
    const { core } = this;
    if (core.isClosed) return;
    this.commitStreamingMessage(imgPath);
    this.turnTaking.passControlToUser({ hasReplied });
    if (!this.isReadingOlder) letGoOlder(core);
  }

  private commitStreamingMessage(imgPath: string | null): void {
    const { core, reply } = this;
    const { streaming, entries } = core.state;
    this.reply = undefined;
    if (!reply) return;
    this.isEngineAhead = !streaming && reply.text !== '';
    if (!streaming) return;
    core.lastReply = reply.text;
    if (!reply.text.slice(reply.start).trim() && !imgPath) {
      if (reply.earlier) this.bringBack(reply.earlier);
      else core.set({ streaming: null });
      return;
    }
    const entry: ChatMessage = {
      ...streaming,
      message: reply.text,
      imgPath: imgPath ?? streaming.imgPath,
      memory: this.recalledMemory ?? streaming.memory,
      lorebookContext: this.referenceText ?? streaming.lorebookContext,
    };
    this.recalledMemory = null;
    this.referenceText = null;
    core.set({ streaming: null, entries: [entry, ...entries] });
    const saved = isNewVersion(reply) ? this.saver.replace(entry) : this.saver.saveNow(entry);
    saved.then(() => this.collectMemories());
  }

  private bringBack({ entry, alternatives }: EarlierVersion, partial = ''): void {
    const { core } = this;
    this.reply = undefined;
    core.set({
      streaming: null,
      entries: [entry, ...core.state.entries],
      alternatives: partial ? [partial, ...alternatives] : alternatives,
      chosenPage: 0,
    });
    this.saver.saveNow(entry);
  }

  /** Saved as it grows. Another version isn't: the complete one stays stored until this one has ended. */
  private saveGrowing(reply: Reply, message: ChatMessage): void {
    reply.hasWords ||= reply.text.trim() !== '';
    if (reply.hasWords && !isNewVersion(reply)) this.saver.saveSoon({ ...message, message: reply.text });
  }

  /** Nothing stops a reply that asks for what nobody can give. */
  private answeredRequests(): Request[] {
    const { helpers, params } = this.core;
    const answered: Request[] = [];
    if (helpers.agents) answered.push('tool_call');
    if (paints(params.character)) answered.push('stable_diffusion_prompt');
    return answered;
  }

  /** What the agents add to a reply: a picture, or an answer to which the model replies in turn. */
  private async askAgents(reply: Reply, text: string): Promise<ToolResult | undefined | 'goes on'> {
    const { core } = this;
    const { agents } = core.helpers;
    if (!agents || reply.followUps === MOST_FOLLOW_UPS) return undefined;
    const context = this.agentContext(true);
    try {
      const results = await agents.run(text, context, this.turnTaking.onAgentStatusCallback);
      const last = results.at(-1);
      if (!last || context.abortSignal?.aborted) return undefined;
      const outputs = (core.rules.joinsAgentResults ? results : [last]).map(outputText);
      const output = outputs.filter(Boolean).join('\n\n');
      if (!output && !last.grammar) return last;
      await reply.translated;
      this.commitStreamingMessage(last.imgPath ?? null);
      const answer = core.newMessage(core.params.character.id);
      core.set({ streaming: answer });
      this.reply = { ...newReply(answer.key), followUps: reply.followUps + 1 };
      const msg = await cutToFit(core.fill(output), core.state.inferenceSettings);
      const turn = { role: 'context' as const, msg, grammar: last.grammar };
      return (await this.engine.ask((service) => service.sendMessage([turn]))) ? 'goes on' : undefined;
    } catch (error) {
      if (!context.abortSignal?.aborted) core.alert('Error executing agent', error);
      return undefined;
    }
  }

  private async openSong(): Promise<void> {
    const link = this.core.state.interimResults.find((result) => result.link?.startsWith(SONG_LINK_BASE))?.link;
    if (!link || this.openedLinks.has(link)) return;
    this.openedLinks.add(link);
    try {
      await this.core.request({ kind: 'open link', link });
    } catch (error) {
      this.core.alert('Error opening link', error);
    }
  }

  /** Translations come late: each belongs to the text it was made from. */
  private translate(reply: Reply): void {
    const { core } = this;
    const message = reply.text;
    const startsWithThinking = core.rules.beginsInThought(core.state.inferenceSettings);
    const words = splitMessage(message, { isGrowing: true, startsWithThinking }).text;
    const onResult = (translation: string) => {
      const entry = core.find(reply.key);
      const isStreaming = this.reply === reply;
      if (!entry || !(isStreaming ? reply.text : entry.message).startsWith(message)) return;
      const displayMsg = replaceWords(message, words, translation);
      core.change(reply.key, isStreaming ? { message, displayMsg } : { displayMsg });
      if (isStreaming) this.saveGrowing(reply, { ...entry, displayMsg });
      else this.saver.saveSoon({ ...entry, displayMsg });
    };
    const onSentence = (sentence: string, isComplete: boolean) => core.helpers.voice?.addSentence(sentence, isComplete);
    // What a continued one begins with has been spoken.
    const whole = reply.start ? undefined : reply;
    reply.translated = core.helpers.replyTranslator
      ?.translateNext(words, onResult, onSentence, whole)
      .catch((error) => console.warn('A reply was not translated:', error));
  }
}

/** It is written from its first word on, in the place of an earlier one. */
const isNewVersion = (reply: Reply | undefined): reply is Reply & { earlier: EarlierVersion } =>
  reply?.earlier !== undefined && reply.start === 0;
