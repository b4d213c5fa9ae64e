import type { StoreApi } from 'zustand/vanilla';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import type { QuickAction } from '../../database/QuickActionTable.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { isVisible } from '../../utils/text.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import { takeInArrivals } from '../turns/arrivals.ts';
import { ChatEngine } from '../turns/ChatEngine.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import { BorrowedDraft, Draft } from '../turns/Draft.ts';
import { MessageSaver } from '../turns/MessageSaver.ts';
import { loadOlder } from '../turns/olderMessages.ts';
import { followPreferences } from '../turns/preferences.ts';
import { shareReplLog } from '../turns/shareReplLog.ts';
import { WhileOpen } from '../turns/WhileOpen.ts';
import type { ChatVoice } from '../voice/ChatVoice.ts';
import { Attaching } from './Attaching.ts';
import { applyPreferences } from './applyPreferences.ts';
import type { ChatSessionOptions } from './ChatSessionOptions.ts';
import type { ChatSessionState } from './ChatSessionState.ts';
import { MessageEditing } from './MessageEditing.ts';
import { Opening } from './Opening.ts';
import { Painting } from './Painting.ts';
import { prepareStart } from './prepareStart.ts';
import { Replies } from './Replies.ts';
import { Sending } from './Sending.ts';
import { SessionCore } from './SessionCore.ts';
import { SessionTransfer } from './SessionTransfer.ts';
import { TurnTaking } from './TurnTaking.ts';
import { Versions } from './Versions.ts';
import type { VariantRules } from './variants.ts';

/**
 * One open chat, without its screen. The screen makes it, draws `store`, calls `open` when it shows and `close` when it
 * is gone. Operations never fail: what goes wrong is told in an alert. Messages are named by their `key`.
 */
export class ChatSession {
  readonly store: StoreApi<ChatSessionState>;
  private readonly core: SessionCore;
  private readonly draft: Draft;
  private readonly saver: MessageSaver;
  private readonly engine: ChatEngine;
  private readonly turnTaking: TurnTaking;
  private readonly painting: Painting;
  private readonly replies: Replies;
  private readonly versions: Versions;
  private readonly sending: Sending;
  private readonly opening: Opening;
  private readonly editing: MessageEditing;
  private readonly transfer: SessionTransfer;
  private readonly attaching: Attaching;
  private readonly whileOpen: WhileOpen;
  /** Nothing goes to an engine that the user may have changed. */
  private engineChecked: Promise<void> = Promise.resolve();
  private hasBegunTalking = false;

  constructor(private readonly options: ChatSessionOptions) {
    const core = new SessionCore(options);
    this.core = core;
    this.store = core.store;
    this.whileOpen = new WhileOpen(core);
    const { id } = options.params.character;
    this.draft = core.rules.keepsDraft ? new Draft(id) : new BorrowedDraft(id);
    this.saver = new MessageSaver(core);
    this.engine = new ChatEngine(
      core,
      {
        prepareStart: async (unanswered) => {
          await this.saver.flush();
          return prepareStart(core, unanswered);
        },
        onLoaded: () => this.hearLoaded(),
        onPiece: (piece) => this.replies.onPiece(piece),
        onReplyEnd: () => this.replies.onReplyEnd(),
        onLost: () => this.replies.breakOff(),
      },
      core.params.prompt.length,
    );
    this.turnTaking = new TurnTaking(core);
    this.painting = new Painting(core, this.saver, this.engine);
    this.replies = new Replies(core, this.saver, this.engine, this.turnTaking, this.painting);
    this.versions = new Versions(core, this.saver, this.engine, this.turnTaking, this.replies);
    this.sending = new Sending(core, this.draft, this.saver, this.engine, this.turnTaking, this.replies, this.versions);
    this.opening = new Opening(core, this.draft, this.engine);
    this.editing = new MessageEditing(core, this.saver, this.draft);
    this.transfer = new SessionTransfer(core, this.saver, this.editing);
    this.attaching = new Attaching(core);
  }

  /** What differs by the screen that shows it. */
  get rules(): VariantRules {
    return this.core.rules;
  }

  async open(): Promise<void> {
    const { core } = this;
    this.whileOpen.begin(
      () => this.close(),
      () => this.save(),
    );
    if (core.rules.takesFloor) core.helpers.takeFloor();
    this.whileOpen.add(followPreferences((changed) => applyPreferences(core, changed)));
    this.whileOpen.add(
      deviceEvents.on(EVENT_REFRESH_CHAT_HISTORY, () => {
        this.hearHistoryChange().catch(console.warn);
      }),
    );
    await this.core.attempt('Error starting chat', () => this.findEngine(this.options.seen?.inferenceSettings));
  }

  /** The user is back from other screens, where he may have changed or mended the engine. */
  comeBack(): Promise<void> {
    const { core } = this;
    this.engineChecked = this.core.attempt('Error starting chat', async () => {
      if (isModelsTurn(core.state.phase)) await core.untilUsersTurn();
      await this.findEngine(core.isStored ? core.state.inferenceSettings : undefined);
    });
    return this.engineChecked;
  }

  /** The user's choice among `engineChoices`. */
  async selectInferenceSettings(settings: InferenceSettings): Promise<void> {
    if (this.core.isClosed) return;
    if (!this.core.isStored) this.whileOpen.add(TaskMgrService.pauseBackgroundTasks());
    await this.opening.init(settings);
  }

  /** Messages that others have stored for this chat appear in it, and the engine learns them. */
  async takeInStored(): Promise<void> {
    const hasArrivals = await takeInArrivals(this.core, this.saver, () => this.versions.takeChosen());
    if (hasArrivals) await this.engine.startRepl();
  }

  /** The message field has changed. The text outlives the chat until it is sent. */
  setInput(text: string): void {
    if (text === this.core.state.inputText) return;
    this.core.set({ inputText: text });
    this.draft.change(text);
  }

  attachImage(address: string | null): void {
    this.core.set({ attachedImage: address });
  }

  removeFile(): void {
    this.core.set({ attachedFile: null });
  }

  /** Lets the user pick what goes with the next message. False when nothing can be picked: he has been told why. */
  async attach(pick: (attaching: Attaching) => Promise<boolean>): Promise<boolean> {
    return (await this.core.attempt('Error', () => pick(this.attaching))) ?? true;
  }

  /** For the next reply only. */
  setInstruction(text: string): void {
    this.core.set({ instruction: text });
  }

  /** Fills the message field from a quick prompt, which may take in what stands there. */
  onSelectAction({ prompt }: QuickAction): void {
    this.setInput(this.core.fill(prompt.replace('{{context}}', () => this.core.state.inputText)));
  }

  /** Sends the text with what is attached. Does nothing while the engine loads or while the model has the turn. */
  sendMessage(text: string = this.core.state.inputText): Promise<void> {
    return this.beginTurn(() => this.sending.sendMessage(text));
  }

  /** What has arrived of the reply stays. */
  stopGenerating(): Promise<void> {
    return this.core.attempt('Error', () => this.replies.stopGenerating());
  }

  /** The model speaks by itself. Its words are heard, but neither shown nor stored. */
  breakSilence(prompt: string): Promise<void> {
    return this.beginTurn(() => this.sending.breakSilence(prompt));
  }

  /** Talking and listening: loaded with the first call. */
  talk(step: (voice: ChatVoice) => void | Promise<void>): Promise<void> {
    return this.core.attempt('Error', async () => step(await this.core.helpers.makeVoice(this.core, this)));
  }

  /** A picture for a message. It comes when the reply is written that is being written now. */
  generateImage(key: string, text: string): Promise<void> {
    return this.painting.paintMessage(key, text);
  }

  stopPainting(): void {
    this.painting.stop();
  }

  /** The newest reply again. The old one becomes an alternative. */
  regenerate(): Promise<void> {
    return this.beginTurn(() => this.versions.regenerate());
  }

  /** Goes on writing behind the version on show. */
  continueReply(): Promise<void> {
    return this.beginTurn(() => this.versions.continueReply());
  }

  /** The page of the newest reply that is on show. */
  chooseVersion(page: number): void {
    if (page !== this.core.state.chosenPage) this.core.set({ chosenPage: page });
  }

  /** False when the text is empty: the user has been told, and the editor stays. */
  async saveMessageEdit(key: string, text: string): Promise<boolean> {
    return (await this.core.attempt('Error', () => this.editing.saveMessageEdit(key, text))) ?? true;
  }

  /** A message that nobody has answered goes back to where it was typed. */
  takeBackUnsent(key: string): Promise<void> {
    return this.core.attempt('Error', () => this.editing.takeBackUnsent(key));
  }

  /** Asks first, then reads the chat anew. */
  deleteMessage(key: string): Promise<void> {
    return this.core.attempt('Error', () => this.editing.deleteMessage(key));
  }

  /** Asks first, then reads the chat anew. */
  deleteSelectedMessages(keys: readonly string[]): Promise<void> {
    return this.core.attempt('Error', () => this.editing.deleteSelectedMessages(keys));
  }

  addChatMsgsToLTM(keys: readonly string[]): Promise<void> {
    return this.core.attempt('Error', () => this.editing.addChatMsgsToLTM(keys));
  }

  saveMemory(memory: RecalledMemory, summary: string): Promise<void> {
    return this.core.attempt('Error', () => this.editing.saveMemory(memory, summary));
  }

  /** Asks first, then reads the chat anew. False when the memory is still there. */
  async deleteMemory(memory: RecalledMemory): Promise<boolean> {
    return (await this.core.attempt('Error', () => this.editing.deleteMemory(memory))) ?? false;
  }

  /** Asks for the chat's new name. */
  editChatHistoryGroupName(): Promise<void> {
    return this.core.attempt('Error', () => this.transfer.editChatHistoryGroupName());
  }

  /** "New Chat From Here". */
  duplicateChatSession(): Promise<void> {
    return this.core.attempt('Error', () => this.transfer.duplicateChatSession());
  }

  /** Lets the user pick a file whose messages take the place of these. */
  importChatHistory(): Promise<void> {
    return this.core.attempt('Error importing chat history', () => this.transfer.importChatHistory());
  }

  shareConvoHistory(): Promise<void> {
    return this.core.attempt('Error', () => this.transfer.shareConvoHistory());
  }

  /** Hands the engine's log to another app. */
  shareReplLog(): Promise<void> {
    return shareReplLog(this.core.sessionId, (text) => this.core.t(text));
  }

  setAsDefaultCharacter(): Promise<void> {
    return this.core.attempt('Error', () => this.editing.setAsDefaultCharacter());
  }

  openAgentInterimLink(link: string): Promise<void> {
    return this.core.attempt('Error opening link', () => this.core.request({ kind: 'open link', link }));
  }

  clearInterimResults(): void {
    this.core.set({ interimResults: [] });
  }

  /** For the end of the list: adds up to 30 older messages. */
  loadOlder(): Promise<void> {
    return this.core.attempt('Error', () => loadOlder(this.core));
  }

  /** While the user reads further up, no loaded message is let go. */
  setReadingOlder(isReading: boolean): void {
    this.replies.isReadingOlder = isReading;
  }

  /** For every removal of the screen, before it happens: see `ChatCore`. */
  holdsLeaving(leave: () => void): boolean {
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
    return this.core.holdsLeaving(leave);
  }

  /** For the header's back arrow, before it goes back: nothing is asked. */
  leaveWithoutAsking(): void {
    this.core.leaveGuard = false;
  }

  /** Saves what is pending and lets everything go, also when opening hasn't finished. */
  async close(): Promise<void> {
    const { core } = this;
    if (core.isClosed) return;
    core.move('chat closed');
    core.agentsWork.abort();
    const saved = this.save();
    this.engine.unloadChat();
    this.whileOpen.end();
    await saved;
    if (core.rules.refreshesHistory) deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
    this.replies.collectMemories();
    core.helpers.dispose();
  }

  /** The engine in use stays while it is among the character's unchanged. Otherwise it is the only one, or chosen. */
  private async findEngine(used: InferenceSettings | undefined): Promise<void> {
    const { core, opening } = this;
    const engines = await opening.findEngines();
    const kept = engines.find((engine) => areObjectsEqual(engine, used));
    if (kept && core.isStored && core.state.engineError === null) return;
    const needsChoice = !kept && engines.length > 1 && core.rules.offersEngineChoice;
    const engine = kept ?? engines[0];
    if (needsChoice) opening.offerEngines(engines);
    else if (engine) await this.selectInferenceSettings(engine);
  }

  private beginTurn(step: () => Promise<void>): Promise<void> {
    return this.core.attempt('Error', async () => {
      await this.engineChecked;
      await step();
    });
  }

  private async hearHistoryChange(): Promise<void> {
    await this.editing.beginAnewIfDeleted();
    if (this.core.isStored) await this.takeInStored();
  }

  private hearLoaded(): void {
    const { core } = this;
    // It knows the whole conversation now.
    for (const { key, unsent } of core.state.entries) if (unsent) core.change(key, { unsent: false });
    if (core.state.phase === "user's turn") this.turnTaking.passControlToUser({ hasReplied: false });
    if (!this.hasBegunTalking) this.beginTalking();
    this.hasBegunTalking = true;
  }

  /** A chat that is read anew goes on as it was. Nothing begins by itself over what the user is about to send. */
  private beginTalking(): void {
    const { seen } = this.options;
    const { inputText, attachedImage, entries } = this.core.state;
    if (seen?.voice?.isOn || seen?.voice?.speaksResponses) this.talk((voice) => voice.goOn());
    else if (!seen && this.rules.beginsTalking && !isVisible(inputText) && !attachedImage && !entries.length) {
      this.talk((voice) => voice.startByItself());
    }
  }

  private async save(): Promise<void> {
    try {
      await Promise.all([this.saver.flush(), this.draft.flush()]);
    } catch (error) {
      console.error('Not everything of the chat was saved:', error);
    }
  }
}
