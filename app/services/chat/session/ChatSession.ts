import type { StoreApi } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import type { QuickAction } from '../../database/SmallTables.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import type { ChatSessionOptions } from './ChatSessionOptions.ts';
import type { AttachedFile, ChatSessionState } from './ChatSessionState.ts';
import { Draft } from './Draft.ts';
import { disposeHelpers } from './disposeHelpers.ts';
import { MessageEditing } from './MessageEditing.ts';
import { MessageSaver } from './MessageSaver.ts';
import { Opening } from './Opening.ts';
import { loadOlder } from './olderMessages.ts';
import { Replies } from './Replies.ts';
import { Sending } from './Sending.ts';
import { SessionCore } from './SessionCore.ts';
import { SessionEngine } from './SessionEngine.ts';
import { SessionTransfer } from './SessionTransfer.ts';
import { shareReplLog } from './shareReplLog.ts';
import { TurnTaking } from './TurnTaking.ts';
import { Versions } from './Versions.ts';
import { watchPerformance } from './watchPerformance.ts';

/**
 * One open chat, without its screen. The screen makes it, draws `store`, calls `open` when it shows and `close` when it
 * is gone. Operations never fail: what goes wrong is told in an alert. Messages are named by their `key`.
 */
export class ChatSession {
  readonly store: StoreApi<ChatSessionState>;
  private readonly core: SessionCore;
  private readonly draft: Draft;
  private readonly saver: MessageSaver;
  private readonly engine: SessionEngine;
  private readonly turnTaking: TurnTaking;
  private readonly replies: Replies;
  private readonly versions: Versions;
  private readonly sending: Sending;
  private readonly opening: Opening;
  private readonly editing: MessageEditing;
  private readonly transfer: SessionTransfer;
  private readonly awakeHolder = `chat-${crypto.randomUUID()}`;
  /** What ends with the chat. */
  private readonly endings: (() => void)[] = [];

  constructor(options: ChatSessionOptions) {
    const core = new SessionCore(options);
    this.core = core;
    this.store = core.store;
    this.draft = new Draft(options.params.character.id);
    this.saver = new MessageSaver(core);
    this.engine = new SessionEngine(core, this.saver, {
      onLoaded: () => this.hearLoaded(),
      onPiece: (piece) => this.replies.onPiece(piece),
      onReplyEnd: () => this.replies.onReplyEnd(),
      onLost: () => this.replies.breakOff(),
    });
    this.turnTaking = new TurnTaking(core, this.engine.countdown);
    this.replies = new Replies(core, this.saver, this.engine, this.turnTaking);
    this.versions = new Versions(core, this.saver, this.engine, this.turnTaking, this.replies);
    this.sending = new Sending(core, this.draft, this.engine, this.turnTaking, this.replies, this.versions);
    this.opening = new Opening(core, this.draft, this.engine, this.turnTaking);
    this.editing = new MessageEditing(core, this.saver, this.draft);
    this.transfer = new SessionTransfer(core, this.saver, this.editing);
  }

  async open(): Promise<void> {
    const { core } = this;
    phone.awake.hold(this.awakeHolder).catch(console.warn);
    this.endWithChat(() => phone.awake.release(this.awakeHolder).catch(console.warn));
    this.endWithChat(phone.appState.on('change', (state) => this.hearAppState(state === 'active')));
    this.endWithChat(
      deviceEvents.on(EVENT_REFRESH_CHAT_HISTORY, () => {
        this.editing.beginAnewIfDeleted().catch(console.warn);
      }),
    );
    watchPerformance(core).then((stop) => this.endWithChat(stop), console.warn);
    await this.run('Error starting chat', async () => {
      const engines = await this.opening.findEngines();
      const [first, second] = engines;
      if (second && core.rules.offersEngineChoice) core.set({ engineChoices: engines });
      else if (first) await this.selectInferenceSettings(first);
    });
  }

  /** The user's choice among `engineChoices`. */
  async selectInferenceSettings(settings: InferenceSettings): Promise<void> {
    if (this.core.isClosed) return;
    this.endWithChat(TaskMgrService.pauseBackgroundTasks());
    await this.opening.init(settings);
  }

  /** The message field has changed. The text outlives the chat until it is sent. */
  setInput(text: string): void {
    if (text === this.core.state.inputText) return;
    this.core.set({ inputText: text });
    if (this.core.rules.keepsDraft) this.draft.change(text);
  }

  attachImage(address: string | null): void {
    this.core.set({ attachedImage: address });
  }

  attachFile(file: AttachedFile | null): void {
    this.core.set({ attachedFile: file });
  }

  /** For the next reply only. */
  setInstruction(text: string): void {
    this.core.set({ instruction: text });
  }

  /** Fills the message field from a quick prompt, which may take in what stands there. */
  onSelectAction({ prompt }: QuickAction): void {
    this.setInput(this.core.fill(prompt.replace('{{context}}', () => this.core.state.inputText)));
  }

  /** Whether a picture can go with a message to this engine. */
  isVisionCapabilitiesEnabled(): boolean {
    const { type, modelPath, visionModelPath } = this.core.state.inferenceSettings;
    return ['veyra-cloud', 'openai', 'claude'].includes(type) || modelPath.endsWith('.litertlm') || !!visionModelPath;
  }

  /** Sends the text with what is attached. Does nothing while the engine loads or while the model has the turn. */
  sendMessage(text: string = this.core.state.inputText): Promise<void> {
    return this.run('Error', () => this.sending.sendMessage(text));
  }

  /** What has arrived of the reply stays. */
  stopGenerating(): Promise<void> {
    return this.run('Error', () => this.sending.stopGenerating());
  }

  /** The newest reply again. The old one becomes an alternative. */
  regenerate(): Promise<void> {
    return this.run('Error', () => this.versions.regenerate());
  }

  /** Goes on writing behind the version on show. */
  continueReply(): Promise<void> {
    return this.run('Error', () => this.versions.continueReply());
  }

  /** The page of the newest reply that is on show. */
  chooseVersion(page: number): void {
    if (page !== this.core.state.chosenPage) this.core.set({ chosenPage: page });
  }

  /** False when the text is empty: the user has been told, and the editor stays. */
  async saveMessageEdit(key: string, text: string): Promise<boolean> {
    return (await this.run('Error', () => this.editing.saveMessageEdit(key, text))) ?? true;
  }

  /** Asks first, then reads the chat anew. */
  deleteMessage(key: string): Promise<void> {
    return this.run('Error', () => this.editing.deleteMessage(key));
  }

  /** Asks first, then reads the chat anew. */
  deleteSelectedMessages(keys: readonly string[]): Promise<void> {
    return this.run('Error', () => this.editing.deleteSelectedMessages(keys));
  }

  addChatMsgsToLTM(keys: readonly string[]): Promise<void> {
    return this.run('Error', () => this.editing.addChatMsgsToLTM(keys));
  }

  saveMemory(memory: RecalledMemory, summary: string): Promise<void> {
    return this.run('Error', () => this.editing.saveMemory(memory, summary));
  }

  /** Asks first, then reads the chat anew. False when the memory is still there. */
  async deleteMemory(memory: RecalledMemory): Promise<boolean> {
    return (await this.run('Error', () => this.editing.deleteMemory(memory))) ?? false;
  }

  /** Asks for the chat's new name. */
  editChatHistoryGroupName(): Promise<void> {
    return this.run('Error', () => this.transfer.editChatHistoryGroupName());
  }

  /** "New Chat From Here". */
  duplicateChatSession(): Promise<void> {
    return this.run('Error', () => this.transfer.duplicateChatSession());
  }

  /** Lets the user pick a file whose messages take the place of these. */
  importChatHistory(): Promise<void> {
    return this.run('Error importing chat history', () => this.transfer.importChatHistory());
  }

  shareConvoHistory(): Promise<void> {
    return this.run('Error', () => this.transfer.shareConvoHistory());
  }

  /** Hands the engine's log to another app. */
  shareReplLog(): Promise<void> {
    return shareReplLog(this.core);
  }

  setAsDefaultCharacter(): Promise<void> {
    return this.run('Error', () => this.editing.setAsDefaultCharacter());
  }

  openAgentInterimLink(link: string): Promise<void> {
    return this.run('Error opening link', () => this.core.request({ kind: 'open link', link }));
  }

  clearInterimResults(): void {
    this.core.set({ interimResults: [] });
  }

  /** For the end of the list: adds up to 30 older messages. */
  loadOlder(): Promise<void> {
    return this.run('Error', () => loadOlder(this.core));
  }

  /** While the user reads further up, no loaded message is let go. */
  setReadingOlder(isReading: boolean): void {
    this.replies.isReadingOlder = isReading;
  }

  /**
   * For every removal of the screen, before it happens. True: hold it. The user is asked, and `leave` carries it out
   * when he agrees.
   */
  holdsLeaving(leave: () => void): boolean {
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
    if (!this.core.leaveGuard) return false;
    this.core.ask('Confirm Exit', 'Are you sure you want to go back?', ['Cancel', 'OK']).then((pressed) => {
      if (pressed !== 1) return;
      this.core.leaveGuard = false;
      leave();
    }, console.error);
    return true;
  }

  /** For the header's back arrow, before it goes back: nothing is asked. */
  leaveWithoutAsking(): void {
    this.core.leaveGuard = false;
  }

  /** Saves what is pending and lets everything go, also when opening hasn't finished. */
  async close(): Promise<void> {
    const { core } = this;
    if (core.isClosed) return;
    core.isClosed = true;
    core.agentsWork.abort();
    this.engine.countdown.stop();
    const saved = this.save();
    this.engine.unloadChat();
    for (const end of this.endings.splice(0)) end();
    await saved;
    if (core.rules.refreshesHistory) deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
    this.replies.collectMemories();
    disposeHelpers(core);
    await core.services.voice?.dispose();
  }

  private hearLoaded(): void {
    const { core } = this;
    core.set({ loading: false });
    this.engine.countdown.stop();
    if (!core.state.modelHasControl) this.turnTaking.passControlToUser({ hasReplied: false });
  }

  private hearAppState(isInForeground: boolean): void {
    this.core.isInForeground = isInForeground;
    // The page may be gone without another word.
    if (!isInForeground) this.save();
  }

  private async save(): Promise<void> {
    try {
      await Promise.all([this.saver.flush(), this.draft.flush()]);
    } catch (error) {
      console.error('Not everything of the chat was saved:', error);
    }
  }

  private endWithChat(end: () => void): void {
    if (this.core.isClosed) end();
    else this.endings.push(end);
  }

  private async run<Result>(title: string, step: () => Promise<Result>): Promise<Result | undefined> {
    try {
      return await step();
    } catch (error) {
      this.core.alert(title, error);
      return undefined;
    }
  }
}
