import { SONG_LINK_BASE } from '../../../config/services.ts';
import { SUBSYSTEMS } from '../../subsystems.ts';
import type { AgentExecutionContext, RecalledMemory, ToolResult } from '../context/contextSources.ts';
import { outputText } from '../context/tools.ts';
import type { ChatEngine } from '../turns/ChatEngine.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import type { MessageSaver } from '../turns/MessageSaver.ts';
import { paintPicture } from './paintPicture.ts';
import { endOfRequest, type Request } from './replyMarks.ts';
import type { SessionCore } from './SessionCore.ts';
import type { TurnTaking } from './TurnTaking.ts';

/** More loaded messages than this are cut back at the end of a reply. */
const MOST_ENTRIES = 30;
const KEPT_ENTRIES = 20;
const HAPTICS_EVERY_MS = 200;

/** The newest reply as it was, while another version of it is being written. */
export interface EarlierVersion {
  entry: ChatMessage;
  alternatives: readonly string[];
}

interface Reply {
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
}

/** The model's turn: a reply from its first piece to the moment when the user has the word again. */
export class Replies {
  recalledMemory: RecalledMemory | null = null;
  referenceText: string | null = null;
  /** Loaded messages stay, however many they are. */
  isReadingOlder = false;
  private reply: Reply | undefined;
  private lastHaptic = 0;
  private readonly openedLinks = new Set<string>();

  constructor(
    private readonly core: SessionCore,
    private readonly saver: MessageSaver,
    private readonly engine: ChatEngine,
    private readonly turnTaking: TurnTaking,
  ) {}

  /** A reply is expected in `streaming`, which may hold its beginning already. */
  expect({ key, message }: ChatMessage, earlier?: EarlierVersion): void {
    this.reply = { key, text: message, start: message.length, isCut: false, hasWords: false, earlier };
  }

  onPiece(piece: string): void {
    const { core, reply } = this;
    const { streaming } = core.state;
    core.helpers.voice?.addFragment(piece);
    if (!reply || !streaming || reply.isCut) return;
    this.turnTaking.clearStatuses();
    reply.text += piece;
    const end = endOfRequest(reply.text, reply.start, this.answeredRequests());
    if (end !== undefined) {
      reply.text = reply.text.slice(0, end);
      reply.isCut = true;
      this.engine.stopGenerating().catch(console.error);
    }
    if (core.helpers.replyTranslator) this.translate(reply);
    else core.set({ streaming: { ...streaming, message: reply.text } });
    this.saveGrowing(reply, core.state.streaming ?? streaming);
    this.vibrateForPiece();
  }

  /** What has arrived stays. The end follows as always. */
  stopGenerating(): Promise<void> {
    this.core.move('stop pressed');
    this.core.agentsWork.abort();
    return this.engine.stopGenerating();
  }

  /** The engine is ready again, also after a stop. */
  async onReplyEnd(): Promise<void> {
    const { core, reply } = this;
    try {
      if (reply?.text) await this.finish(reply);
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
      is_voice_mode: core.helpers.voice?.isVoiceChatOn() ?? false,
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

  private async finish(reply: Reply): Promise<void> {
    const { core } = this;
    const result = await this.askAgents(reply);
    if (result === 'goes on' || core.isClosed) return;
    const painted = await paintPicture(core, this.engine, reply.text);
    await this.openSong();
    this.end(painted ?? result?.imgPath ?? null);
    // It made room for the painting.
    if (painted !== undefined) await this.engine.startRepl();
  }

  /** Commits what there is, and gives the user the word. */
  private end(imgPath: string | null, hasReplied = true): void {
    const { core } = this;
    if (core.isClosed) return;
    this.commitStreamingMessage(imgPath);
    this.turnTaking.passControlToUser({ hasReplied });
    core.helpers.voice?.endReply();
    this.trim();
  }

  private commitStreamingMessage(imgPath: string | null): void {
    const { core, reply } = this;
    const { streaming, entries } = core.state;
    this.reply = undefined;
    if (!streaming || !reply) return;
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
    if (params.character.imgGenSettings && SUBSYSTEMS.ImageGenService) answered.push('stable_diffusion_prompt');
    return answered;
  }

  /** What the agents add to a reply: a picture, or an answer to which the model replies in turn. */
  private async askAgents(reply: Reply): Promise<ToolResult | undefined | 'goes on'> {
    const { core } = this;
    const { agents } = core.helpers;
    if (!agents) return undefined;
    try {
      const results = await agents.run(reply.text, this.agentContext(true), this.turnTaking.onAgentStatusCallback);
      const last = results.at(-1);
      if (!last || core.isClosed) return undefined;
      const outputs = (core.rules.joinsAgentResults ? results : [last]).map(outputText);
      const output = outputs.filter(Boolean).join('\n\n');
      if (!output && !last.grammar) return last;
      this.commitStreamingMessage(last.imgPath ?? null);
      const answer = core.newMessage(core.params.character.id);
      core.set({ streaming: answer });
      this.expect(answer);
      const turn = { role: 'context' as const, msg: core.fill(output), grammar: last.grammar };
      return (await this.engine.ask((service) => service.sendMessage([turn]))) ? 'goes on' : undefined;
    } catch (error) {
      core.alert('Error executing agent', error);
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
    const onResult = (displayMsg: string, source: string) => {
      const entry = core.find(reply.key);
      const isStreaming = this.reply === reply;
      if (!entry || !(isStreaming ? reply.text : entry.message).startsWith(source)) return;
      core.change(reply.key, isStreaming ? { message: source, displayMsg } : { displayMsg });
      if (isStreaming) this.saveGrowing(reply, { ...entry, displayMsg });
      else this.saver.saveSoon({ ...entry, displayMsg });
    };
    Promise.resolve(
      core.helpers.replyTranslator?.translateNext(reply.text, onResult, (sentence, isComplete) =>
        core.helpers.voice?.addSentence(sentence, isComplete),
      ),
    ).catch((error) => console.warn('A reply was not translated:', error));
  }

  private trim(): void {
    const { entries } = this.core.state;
    if (this.isReadingOlder || entries.length <= MOST_ENTRIES) return;
    this.core.set({ entries: entries.slice(0, KEPT_ENTRIES), hasOlder: true });
  }

  private vibrateForPiece(): void {
    if (Date.now() - this.lastHaptic < HAPTICS_EVERY_MS) return;
    this.lastHaptic = Date.now();
    this.core.vibrate('piece');
  }
}

/** It is written from its first word on, in the place of an earlier one. */
const isNewVersion = (reply: Reply | undefined): reply is Reply & { earlier: EarlierVersion } =>
  reply?.earlier !== undefined && reply.start === 0;
