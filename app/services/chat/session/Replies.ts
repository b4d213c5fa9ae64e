import { phone } from '../../../../phone/ports/phone.ts';
import { SONG_LINK_BASE } from '../../../config/services.ts';
import { messageOf } from '../../utils/errors.ts';
import type { AgentExecutionContext, RecalledMemory } from '../context/contextSources.ts';
import type { ChatMessage } from './ChatSessionState.ts';
import { copyChatImage } from './chatImages.ts';
import type { MessageSaver } from './MessageSaver.ts';
import { endOfRequest, imagePromptOf } from './replyMarks.ts';
import type { SessionCore } from './SessionCore.ts';
import type { SessionEngine } from './SessionEngine.ts';
import type { ReplyToolResult } from './SessionServices.ts';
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
    private readonly engine: SessionEngine,
    private readonly turnTaking: TurnTaking,
  ) {}

  /** A reply is expected in `streaming`, which may hold its beginning already. */
  expect({ key, message }: ChatMessage, earlier?: EarlierVersion): void {
    this.reply = { key, text: message, start: message.length, isCut: false, earlier };
  }

  onPiece(piece: string): void {
    const { core, reply } = this;
    const { streaming } = core.state;
    core.services.voice?.addFragment(piece);
    if (!reply || !streaming || reply.isCut) return;
    this.turnTaking.clearStatuses();
    reply.text += piece;
    const end = endOfRequest(reply.text, reply.start);
    if (end !== undefined) {
      reply.text = reply.text.slice(0, end);
      reply.isCut = true;
      this.engine.stopGenerating().catch(console.error);
    }
    if (core.helpers.replyTranslator) this.translate(reply);
    else core.set({ streaming: { ...streaming, message: reply.text } });
    if (reply.text.trim()) this.saver.saveSoon({ ...(core.state.streaming ?? streaming), message: reply.text });
    this.vibrateForPiece();
  }

  /** The engine is ready again, also after a stop. */
  async onReplyEnd(): Promise<void> {
    const { core, reply } = this;
    try {
      if (reply?.text) await this.finish(reply);
      else this.end(null);
    } catch (error) {
      core.alert('Error in onReplReady', error);
      if (core.state.modelHasControl) this.end(null);
    }
  }

  /** The rest of the reply won't come. What has arrived stays; an earlier version stays the reply. */
  breakOff(): void {
    const { reply } = this;
    if (!this.core.state.modelHasControl) return;
    if (reply?.earlier && reply.start === 0) this.bringBack(reply.earlier, reply.text);
    this.end(null, false);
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
    this.saver.restore(entry).catch(console.error);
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
      is_voice_mode: core.services.voice?.isVoiceChatOn() ?? false,
      characterId: core.params.character.id,
      sessionId: core.params.sessionId,
    };
  }

  private async finish(reply: Reply): Promise<void> {
    const result = await this.askAgents(reply);
    if (result === 'goes on' || this.core.isClosed) return;
    const painted = await this.paint(reply.text);
    await this.openSong();
    this.end(painted ?? result?.imgPath ?? null);
    // Painting needs the engine's memory.
    if (painted !== undefined) await this.engine.startRepl();
  }

  /** Commits what there is, and gives the user the word. */
  private end(imgPath: string | null, hasReplied = true): void {
    const { core } = this;
    if (core.isClosed) return;
    this.commitStreamingMessage(imgPath);
    this.turnTaking.passControlToUser({ hasReplied });
    core.services.voice?.endReply();
    this.trim();
  }

  private commitStreamingMessage(imgPath: string | null): void {
    const { core, reply } = this;
    const { streaming, entries } = core.state;
    this.reply = undefined;
    if (!streaming || !reply) return;
    this.engine.lastReply = reply.text;
    if (!reply.text.slice(reply.start).trim() && !imgPath) {
      if (reply.earlier) this.bringBack(reply.earlier);
      else core.set({ streaming: null });
      return;
    }
    const entry: ChatMessage = {
      ...streaming,
      message: reply.text,
      imgPath,
      memory: this.recalledMemory ?? streaming.memory,
      lorebookContext: this.referenceText ?? streaming.lorebookContext,
    };
    this.recalledMemory = null;
    this.referenceText = null;
    core.set({ streaming: null, entries: [entry, ...entries] });
    this.saver.saveNow(entry).then(() => this.collectMemories());
  }

  collectMemories(): void {
    const { helpers, params, persona, collectsMemories } = this.core;
    if (!collectsMemories) return;
    helpers.memories
      ?.createNewMemoriesForSession(params.sessionId, persona, params.character)
      .catch((error) => console.warn('No memories were collected:', error));
  }

  /** What the agents add to a reply: a picture, or an answer to which the model replies in turn. */
  private async askAgents(reply: Reply): Promise<ReplyToolResult | undefined | 'goes on'> {
    const { core } = this;
    const { agents } = core.helpers;
    if (!agents) return undefined;
    try {
      const results = await agents.run(reply.text, this.agentContext(true), this.turnTaking.onAgentStatusCallback);
      const last = results.at(-1);
      if (!last || core.isClosed) return undefined;
      const outputs = (core.rules.joinsAgentResults ? results : [last]).map(({ output }) => asText(output));
      const output = outputs.filter(Boolean).join('\n\n');
      if (!output && !last.grammar) return last;
      this.commitStreamingMessage(last.imgPath ?? null);
      const answer = core.newMessage(core.params.character.id);
      core.set({ streaming: answer });
      this.expect(answer);
      const turn = { role: 'context' as const, msg: core.fill(output), grammar: last.grammar ?? null, imgPath: null };
      await this.engine.ask((service) => service.sendMessage([turn]));
      return 'goes on';
    } catch (error) {
      core.alert('Error executing agent', error);
      return undefined;
    }
  }

  /** Undefined when the reply asks for no picture; null when it failed. */
  private async paint(text: string): Promise<string | null | undefined> {
    const { core } = this;
    const { character } = core.params;
    const prompt = imagePromptOf(text);
    if (!prompt || !character.imgGenSettings || !core.services.generateImage) return undefined;
    core.set({ inProgressImage: 'blur.jpg', imageStatus: 'Starting image generation...' });
    this.engine.unloadChat();
    try {
      const file = await core.services.generateImage(character, prompt, (imageStatus) => core.set({ imageStatus }));
      const imgPath = await copyChatImage(file);
      await phone.files.delete(file);
      return imgPath;
    } catch (error) {
      core.alert('Error generating image', error);
      if (/veyra cloud/i.test(messageOf(error))) await core.request({ kind: 'open', screen: 'VeyraCloudScreen' });
      return null;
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
      this.saver.saveSoon({ ...entry, message: isStreaming ? reply.text : entry.message, displayMsg });
    };
    Promise.resolve(
      core.helpers.replyTranslator?.translateNext(reply.text, onResult, (sentence, isComplete) =>
        core.services.voice?.addSentence(sentence, isComplete),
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

const asText = (output: unknown): string => (typeof output === 'string' ? output : (JSON.stringify(output) ?? ''));
