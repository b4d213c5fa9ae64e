import type { StoreApi } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import type { GroupChatScreenParams } from '../../roleplay/openSceneChat.ts';
import { sceneKey } from '../../roleplay/sceneKey.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ChatCoreOptions } from '../turns/ChatCore.ts';
import { ChatEngine } from '../turns/ChatEngine.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { Draft } from '../turns/Draft.ts';
import { MessageSaver } from '../turns/MessageSaver.ts';
import { loadOlder } from '../turns/olderMessages.ts';
import { applyHabits, followPreferences } from '../turns/preferences.ts';
import { renameChat } from '../turns/renameChat.ts';
import { shareReplLog } from '../turns/shareReplLog.ts';
import { WhileOpen } from '../turns/WhileOpen.ts';
import { Directing } from './Directing.ts';
import { openScene } from './openScene.ts';
import { prepareScene } from './prepareScene.ts';
import { SceneCore } from './SceneCore.ts';
import type { SceneState } from './SceneState.ts';
import { SceneVoices } from './SceneVoices.ts';
import { toScript, writeLine } from './script.ts';

/**
 * The chat of a scene with several characters. Operations never fail: what goes wrong is told in an alert. Lines are
 * named by their `key`.
 */
export class SceneChat {
  readonly store: StoreApi<SceneState>;
  private readonly core: SceneCore;
  private readonly draft: Draft;
  private readonly saver: MessageSaver;
  private readonly engine: ChatEngine;
  private readonly voices: SceneVoices;
  private readonly directing: Directing;
  private readonly whileOpen: WhileOpen;
  private isRead = false;

  constructor(
    readonly params: GroupChatScreenParams,
    options: ChatCoreOptions,
  ) {
    const core = new SceneCore(params, options);
    this.core = core;
    this.store = core.store;
    this.draft = new Draft(sceneKey(params.roleplayId));
    this.saver = new MessageSaver(core);
    this.whileOpen = new WhileOpen(core);
    this.voices = new SceneVoices((error) => core.alert('Failed to setup TTS', error));
    this.engine = new ChatEngine(core, {
      prepareStart: async (unanswered) => {
        await this.saver.flush();
        return prepareScene(core, unanswered);
      },
      onLoaded: () => this.directing.hearLoaded(),
      onPiece: (_piece, fullText) => this.directing.hearPiece(fullText),
      onReplyEnd: () => this.directing.hearReplyEnd(),
      onLost: () => this.directing.endTurn(),
    });
    this.directing = new Directing(core, this.draft, this.saver, this.engine, this.voices);
  }

  /** Call `close` when the screen goes away. */
  async open(): Promise<void> {
    const { core, whileOpen } = this;
    whileOpen.begin(
      () => this.close(),
      () => this.save(),
    );
    whileOpen.add(TaskMgrService.pauseBackgroundTasks());
    whileOpen.add(followPreferences((changed) => applyHabits(core, changed)));
    await this.start();
  }

  /** The user is back from other screens, where he may have mended the engine. */
  async comeBack(): Promise<void> {
    if (this.core.state.engineError !== null) await this.start();
  }

  /** Saves what is pending and lets everything go, also when opening hasn't finished. */
  async close(): Promise<void> {
    const { core } = this;
    if (core.isClosed) return;
    core.move('chat closed');
    const saved = this.save();
    this.engine.unloadChat();
    this.whileOpen.end();
    this.voices.dispose();
    core.helpers.dispose();
    await saved;
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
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

  /** What is typed outlives the chat until it is sent. */
  setInput(inputText: string): void {
    this.core.set({ inputText });
    this.draft.change(inputText);
  }

  selectSpeaker(speakerId: string): void {
    this.core.set({ speakerId });
  }

  /** With words a line is added for the speaker, without them the model writes his next one. */
  sendMessage(text = this.core.state.inputText, speakerId = this.core.state.speakerId): Promise<void> {
    return this.directing.sendMessage(text, speakerId);
  }

  /** What has arrived of the line stays. */
  stopGenerating(): Promise<void> {
    return this.directing.stopGenerating();
  }

  /** False when the text is empty: the user has been told, and the editor stays. */
  async saveMessageEdit(key: string, edited: string): Promise<boolean> {
    const { core } = this;
    const text = edited.trim();
    if (!text) {
      core.alert('Error', 'Message cannot be empty!');
      return false;
    }
    const line = core.find(key);
    if (!line || isModelsTurn(core.state.phase)) return true;
    const message = writeLine(line.characterId, text);
    const changed = { message, displayMsg: message };
    core.change(key, changed);
    await this.saver.saveNow({ ...line, ...changed });
    void this.learnAnew(line);
    return true;
  }

  /** Asks first. */
  deleteChatMsg(key: string): Promise<void> {
    const { core } = this;
    return core.attempt('Error', async () => {
      const question = 'Are you sure you want to delete this message? The chat will reload.';
      if ((await core.ask('Delete message', question, ['Cancel', 'Delete'])) !== 1) return;
      const line = core.find(key);
      if (!line || isModelsTurn(core.state.phase)) return;
      await this.saver.delete(line);
      core.set({ entries: core.state.entries.filter((known) => known.key !== key) });
      await this.learnAnew(line);
    });
  }

  editChatHistoryGroupName(): Promise<void> {
    return this.core.attempt('Error', () => renameChat(this.core));
  }

  /** The whole scene as a text for another app. */
  async shareConvoHistory(): Promise<void> {
    const { core } = this;
    try {
      await this.saver.flush();
      const lines = await (await core.database()).findChatHistoryBySessionId(core.sessionId);
      const path = `${TEMPORARY}/chat_history.txt`;
      const script = lines.map((line) => toScript(line, core.params.participants, core.persona));
      await phone.files.writeText(path, script.join('\n'));
      await phone.share.open({ path });
    } catch (error) {
      console.warn('The scene was not shared:', error);
    }
  }

  /** Hands the engine's log to another app. */
  shareReplLog(): Promise<void> {
    return shareReplLog(this.core.sessionId, (text) => this.core.t(text));
  }

  queueTTS(text: string, speakerId: string): void {
    this.voices.speak(this.core.findSpeaker(speakerId), text);
  }

  toggleTTSMode(): void {
    const speaksResponses = !this.core.state.speaksResponses;
    this.core.set({ speaksResponses });
    if (!speaksResponses) this.voices.dispose();
  }

  /** For the end of the list: adds up to 30 older lines. */
  loadOlder(): Promise<void> {
    return this.core.attempt('Error', () => loadOlder(this.core));
  }

  setReadingOlder(isReading: boolean): void {
    this.directing.isReadingOlder = isReading;
  }

  private async start(): Promise<void> {
    const { core } = this;
    core.set({ engineError: null });
    try {
      if (!this.isRead) await openScene(core, this.draft);
      this.isRead = true;
    } catch (error) {
      core.set({ engineError: messageOf(error) });
      core.alert('Error starting chat', error);
      return;
    }
    await this.engine.startRepl();
  }

  /** The engine reads the scene again after a change in what it knows. */
  private async learnAnew({ unsent }: ChatMessage): Promise<void> {
    const { core } = this;
    if (unsent) return;
    if (isModelsTurn(core.state.phase)) await core.untilUsersTurn();
    core.move('engine changed');
    core.set({ loadProgress: 0, loadEstimate: -1 });
    await this.engine.startRepl();
  }

  private async save(): Promise<void> {
    await Promise.all([this.saver.flush(), this.draft.flush()]);
  }
}
