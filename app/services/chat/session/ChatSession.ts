import { EVENT_TEXTS_DELETED } from '../../../config/channels.ts';
import { withContext } from '../../../models/quickActions.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import type { QuickAction } from '../../database/QuickActionTable.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { exchangeTasksSoon } from '../../tasks/exchangeTasksSoon.ts';
import { messageOf } from '../../utils/errors.ts';
import { isVisible, type TextChange } from '../../utils/text.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import { requestAudioFocus } from '../../voice/audioFocus.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import { takeInArrivals } from '../turns/arrivals.ts';
import { Chat } from '../turns/Chat.ts';
import { withChanged, withPasted } from '../turns/ownWords.ts';
import { type ChatPreferences, closeWhenHidden } from '../turns/preferences.ts';
import type { ChatVoice } from '../voice/ChatVoice.ts';
import { Attaching } from './Attaching.ts';
import { applyPreferences } from './applyPreferences.ts';
import type { ChatSessionOptions } from './ChatSessionOptions.ts';
import type { ChatSessionState } from './ChatSessionState.ts';
import { deleteUnusedChatImages } from './chatImages.ts';
import { collectMemories } from './chatMemories.ts';
import { keepBackgroundTasksAway } from './keepBackgroundTasksAway.ts';
import { MessageEditing } from './MessageEditing.ts';
import { Opening } from './Opening.ts';
import { Painting } from './Painting.ts';
import { passControlToUser } from './passControl.ts';
import { findSampler, prepareStart } from './prepareStart.ts';
import { Replies } from './Replies.ts';
import { Sending } from './Sending.ts';
import { SessionCore } from './SessionCore.ts';
import { SessionTransfer } from './SessionTransfer.ts';
import { Versions } from './Versions.ts';
import type { VariantRules } from './variants.ts';

/** The chat with one character. */
export class ChatSession extends Chat<ChatSessionState, SessionCore> {
  private readonly painting = new Painting(this.core);
  private readonly replies = new Replies(this.core, this.painting);
  private readonly versions = new Versions(this.core, this.replies);
  private readonly sending = new Sending(this.core, this.replies, this.versions);
  private readonly opening = new Opening(this.core);
  private readonly editing = new MessageEditing(this.core, this.versions);
  private readonly transfer = new SessionTransfer(this.core);
  private readonly attaching = new Attaching(this.core);
  private makingVoice?: Promise<ChatVoice>;
  /** Settled when the user's changes to the engine are known. No request is sent before. */
  private engineChecked: Promise<void> = Promise.resolve();
  private hasBeenReady = false;

  constructor(private readonly options: ChatSessionOptions) {
    super(new SessionCore(options));
    const { core, replies } = this;
    core.engine.client = {
      prepareStart: () => prepareStart(core),
      onLoaded: () => this.onLoaded(),
      onPiece: (piece) => replies.onPiece(piece),
      onReplyEnd: () => replies.onReplyEnd(),
      onLost: () => replies.endIncomplete(),
      findSubstitute: () => this.opening.findSubstitute(),
      loadSteps: core.params.prompt.length,
    };
  }

  /** What differs by the screen that shows it. */
  get rules(): VariantRules {
    return this.core.rules;
  }

  comeBack(): Promise<void> {
    const { core } = this;
    this.engineChecked = core.attempt('Error starting chat', async () => {
      await core.untilReplied();
      await core.updateImageModel();
      await this.findEngine(core.isOpened ? core.state.inferenceSettings : this.options.snapshot?.inferenceSettings);
    });
    return this.engineChecked;
  }

  /** The next request starts the engine from what is stored: something that it was told has been deleted. */
  private forgetTold(): void {
    const { core, engineChecked } = this;
    this.engineChecked = core.attempt('Error starting chat', async () => {
      await engineChecked;
      await core.untilUsersTurn();
      core.engine.unloadChat();
      core.forgetPassages();
    });
  }

  /** The user's choice among `engineChoices`. */
  async selectInferenceSettings(settings: InferenceSettings): Promise<void> {
    if (this.core.isClosed) return;
    if (!this.core.isOpened) this.core.resources.add(keepBackgroundTasksAway(this.core));
    await this.opening.init(settings);
  }

  removeImage(): Promise<void> {
    return this.attempt(() => this.attaching.removeImage());
  }

  removeFile(): Promise<void> {
    return this.attempt(() => this.attaching.removeFile());
  }

  /** Lets the user pick an attachment. False when that isn't possible: the user has been told why. */
  async attach(pick: (attaching: Attaching) => Promise<boolean>): Promise<boolean> {
    return (await this.attempt(() => pick(this.attaching))) ?? true;
  }

  /** For the next reply only. */
  setInstruction(text: string): void {
    this.core.set({ instruction: text });
  }

  /** For each change in a message field. Agents must not act on a pasted text. */
  markPasted(change: TextChange): void {
    const { core } = this;
    const marks = core.params.sharedMarks ?? '';
    core.setMarks(withPasted(withChanged(marks, change), change.inserted));
  }

  /** Fills the message field from a quick prompt, which may contain the text that was typed there. */
  onSelectAction({ prompt }: QuickAction): void {
    this.setInput(withContext(this.core.fill(prompt), this.core.state.inputText));
  }

  /** Sends the text with its attachments. Does nothing unless it is the user's turn. */
  sendMessage(text?: string): Promise<void> {
    return this.beginTurn(() => this.sending.sendMessage(text ?? this.core.state.inputText));
  }

  /** The part of the reply that has arrived stays. */
  stopGenerating(): Promise<void> {
    return this.attempt(() => this.replies.stopGenerating());
  }

  /** The model speaks without being asked. Its reply is spoken, but neither shown nor stored. */
  breakSilence(prompt: string): Promise<void> {
    return this.beginTurn(() => this.sending.breakSilence(prompt));
  }

  /** For everything about speech, which is loaded with the first call. */
  talk(step: (voice: ChatVoice) => void | Promise<void>): Promise<void> {
    return this.attempt(async () => {
      const voice = await this.makeVoice();
      // The voice is released with the chat, and must not start anything afterwards.
      if (!this.core.isClosed) await step(voice);
    });
  }

  /** Also when there is text that will be spoken next. */
  isSpeaking(): boolean {
    return this.core.voice?.isSilent === false;
  }

  /** Makes a picture for a message, after the current reply. */
  generateImage(key: string, text: string): Promise<void> {
    return this.attempt(() => this.painting.paintMessage(key, text));
  }

  stopPainting(): void {
    this.painting.stop();
  }

  /** Writes another version of the newest reply. */
  regenerate(): Promise<void> {
    return this.beginTurn(() => this.versions.regenerate());
  }

  /** Continues the version that is shown. */
  continueReply(): Promise<void> {
    return this.beginTurn(() => this.versions.continueReply());
  }

  /** The user has swiped to another version of the newest reply. */
  chooseVersion(page: number): void {
    this.versions.choose(page);
  }

  /** False when the text wasn't saved: the user has been told, and the editor stays. */
  async saveMessageEdit(key: string, text: string): Promise<boolean> {
    return (await this.attempt(() => this.editing.saveMessageEdit(key, text))) ?? false;
  }

  /** Moves an unanswered message back into the message field. */
  takeBackUnsent(key: string): Promise<void> {
    return this.attempt(() => this.editing.takeBackUnsent(key));
  }

  /** Asks first, then reloads the chat. */
  deleteMessage(key: string): Promise<void> {
    return this.attempt(() => this.editing.deleteMessage(key));
  }

  /** Asks first, then reloads the chat. */
  deleteSelectedMessages(keys: readonly string[]): Promise<void> {
    return this.attempt(() => this.editing.deleteSelectedMessages(keys));
  }

  addChatMsgsToLTM(keys: readonly string[]): Promise<void> {
    return this.attempt(() => this.editing.addChatMsgsToLTM(keys));
  }

  /** False when it wasn't saved: the user has been told. */
  async saveMemory(memory: RecalledMemory, summary: string): Promise<boolean> {
    return (await this.attempt(() => this.editing.saveMemory(memory, summary))) ?? false;
  }

  /** Asks first, then reloads the chat. False when the memory wasn't deleted. */
  async deleteMemory(memory: RecalledMemory): Promise<boolean> {
    return (await this.attempt(() => this.editing.deleteMemory(memory))) ?? false;
  }

  /** Asks for the chat's new name. */
  editChatHistoryGroupName(): Promise<void> {
    return this.attempt(() => this.transfer.editChatHistoryGroupName());
  }

  /** "New Chat From Here". */
  duplicateChatSession(): Promise<void> {
    return this.attempt(() => this.transfer.duplicateChatSession());
  }

  /** Replaces the messages with those of a file that the user picks. */
  importChatHistory(): Promise<void> {
    return this.core.attempt('Error importing chat history', () => this.transfer.importChatHistory());
  }

  shareConvoHistory(): Promise<void> {
    return this.attempt(() => this.transfer.shareConvoHistory());
  }

  setAsDefaultCharacter(): Promise<void> {
    return this.attempt(() => this.editing.setAsDefaultCharacter());
  }

  openAgentInterimLink(link: string): Promise<void> {
    return this.core.attempt('Error opening link', () => this.core.request({ kind: 'open link', link }));
  }

  clearInterimResults(): Promise<void> {
    return this.attempt(() => this.attaching.clearInterimResults());
  }

  setSelecting(isSelecting: boolean): void {
    this.core.isSelecting = isSelecting;
  }

  override async close(): Promise<void> {
    const { core, versions } = this;
    if (core.isClosed) return;
    core.agentsWork.abort();
    const dropped = core.isReloading ? [] : versions.picturesOfOthers();
    await super.close();
    deleteUnusedChatImages(dropped).catch(console.warn);
    collectMemories(core, true);
  }

  protected async start(): Promise<void> {
    const { core } = this;
    if (core.rules.isOverApp) core.resources.add(requestAudioFocus());
    core.resources.add(closeWhenHidden(core, [core.params.character]));
    core.resources.add(
      deviceEvents.on(EVENT_TEXTS_DELETED, (isKnownTo) => {
        if (isKnownTo({ sessionId: core.sessionId, characterId: core.params.character.id })) this.forgetTold();
      }),
    );
    await core.attempt('Error starting chat', async () => {
      try {
        await this.findEngine(this.options.snapshot?.inferenceSettings);
      } catch (error) {
        core.set({ engineError: messageOf(error) });
        throw error;
      }
    });
  }

  protected override startAgain(): Promise<void> {
    return this.comeBack();
  }

  protected override applyPreferences(preferences: ChatPreferences): void {
    applyPreferences(this.core, preferences);
  }

  /** Keeps the current engine if the character still has it, unchanged. Otherwise the user chooses among several. */
  private async findEngine(used: InferenceSettings | undefined): Promise<void> {
    const { core, opening } = this;
    const engines = await opening.findEngines();
    const kept = engines.find((engine) => areObjectsEqual(engine, used));
    const isUnchanged = kept && core.isOpened && core.state.engineError === null;
    if (isUnchanged && core.engine.hasSampler(await findSampler(core))) return;
    const needsChoice = !kept && engines.length > 1 && core.rules.offersEngineChoice;
    const engine = kept ?? engines[0];
    if (needsChoice) opening.offerEngines(engines);
    else if (engine) await this.selectInferenceSettings(engine);
  }

  /** What is pressed during a reply doesn't wait for its end. */
  private async beginTurn(step: () => Promise<void>): Promise<void> {
    if (this.core.state.phase !== "user's turn") return;
    await this.attempt(async () => {
      await this.engineChecked;
      await step();
    });
  }

  /** The engine must read what has arrived. */
  protected override async onHistoryChange(): Promise<void> {
    const { core } = this;
    await this.editing.followDeletion();
    if (!core.isOpened) return;
    const hasArrivals = await takeInArrivals(core, () => this.versions.keepStored());
    if (hasArrivals) await core.engine.startRepl();
  }

  private onLoaded(): void {
    const { core } = this;
    core.markAsSent();
    if (core.state.phase === "user's turn") passControlToUser(core, { hasReplied: false });
    if (!this.hasBeenReady) {
      this.startTalking();
      exchangeTasksSoon();
    }
    this.hasBeenReady = true;
  }

  /** A reloaded chat continues as it was. In a new one voice chat doesn't start over a text that the user may send. */
  private startTalking(): void {
    const { snapshot } = this.options;
    const { inputText, attachedImage, entries } = this.core.state;
    if (snapshot?.voice?.isOn || snapshot?.voice?.speaksResponses) this.talk((voice) => voice.restore());
    else if (!snapshot && this.rules.beginsTalking && !isVisible(inputText) && !attachedImage && !entries.length) {
      this.talk((voice) => voice.startAutomatically());
    }
  }

  private makeVoice(): Promise<ChatVoice> {
    const { core } = this;
    const make = async () => {
      const { ChatVoice } = await import('../voice/ChatVoice.ts');
      const voice = await ChatVoice.createInstance(core, this);
      core.resources.add(() => voice.dispose());
      core.voice = voice;
      return voice;
    };
    this.makingVoice ??= make().catch((error) => {
      // The next call tries again.
      this.makingVoice = undefined;
      throw error;
    });
    return this.makingVoice;
  }
}
