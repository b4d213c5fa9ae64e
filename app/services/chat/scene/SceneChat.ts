/*
 * Connects a scene's screen with its engine, voices and storage. Starting prepares the resources,
 * reads the scene once and then starts the engine, whose events go to `Directing` through
 * `core.engine.client`. `Directing` handles new lines, while this class handles changes to
 * existing ones. Changing or deleting a line the engine knows makes its stored state outdated, so
 * that is forgotten first, and the engine is restarted once a running reply has ended.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import type { GroupChatScreenParams } from '../../roleplay/openSceneChat.ts';
import { TaskMgrService } from '../../tasks/TaskMgrService.ts';
import { messageOf } from '../../utils/errors.ts';
import { Chat } from '../turns/Chat.ts';
import type { ChatCoreOptions } from '../turns/ChatCore.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { closeWhenHidden } from '../turns/preferences.ts';
import { renameChat } from '../turns/renameChat.ts';
import { Directing } from './Directing.ts';
import { openScene } from './openScene.ts';
import { prepareScene } from './prepareScene.ts';
import { SceneCore } from './SceneCore.ts';
import type { SceneState } from './SceneState.ts';
import { SceneVoices } from './SceneVoices.ts';
import { toScript, writeLine } from './script.ts';

/** The chat of a scene with several characters. */
export class SceneChat extends Chat<SceneState, SceneCore> {
  /**
   * These fields are set after `super` has returned, so `this.core` exists. `voices` has to come
   * before `directing`, which receives it.
   */
  private readonly voices = new SceneVoices((error) => this.core.alert('Failed to setup TTS', error));
  private readonly directing = new Directing(this.core, this.voices);
  /**
   * Set once `openScene` has succeeded, so later engine starts skip it and a failed one is tried
   * again.
   */
  private isRead = false;

  constructor(
    readonly params: GroupChatScreenParams,
    options: ChatCoreOptions,
  ) {
    super(new SceneCore(params, options));
    const { core, directing } = this;
    core.engine.client = {
      prepareStart: () => prepareScene(core),
      onLoaded: () => directing.onLoaded(),
      // `onPiece` in `Directing` expects the full text, so the single piece is dropped.
      onPiece: (_piece, fullText) => directing.onPiece(fullText),
      onReplyEnd: () => directing.onReplyEnd(),
      // A lost engine ends the turn like a finished reply, but without unloading older messages.
      onLost: () => directing.endTurn(),
    };
  }

  comeBack(): Promise<void> {
    const { core } = this;
    return this.attempt(async () => {
      // Restarts only if the last start failed or the user's engine has changed. A running reply
      // is awaited before that.
      if (core.state.engineError === null && !(await core.userEngine.hasChanged())) return;
      await core.untilReplied();
      core.move('engine changed');
      await this.startEngine();
    });
  }

  selectSpeaker(speakerId: string): void {
    this.core.set({ speakerId });
    this.core.draft.keepSpeaker(speakerId);
  }

  /** Adds the text as a line of the speaker. Without a text the model writes the speaker's next line. */
  sendMessage(text = this.core.state.inputText, speakerId = this.core.state.speakerId): Promise<void> {
    return this.directing.sendMessage(text, speakerId);
  }

  /** The part of the line that has arrived stays. */
  stopGenerating(): Promise<void> {
    return this.directing.stopGenerating();
  }

  /** False when the text is empty: the user has been told, and the editor stays open. */
  async saveMessageEdit(key: string, edited: string): Promise<boolean> {
    const { core } = this;
    const text = edited.trim();
    if (!text) {
      core.alert('Error', 'Message cannot be empty!');
      return false;
    }
    const line = core.find(key);
    // The line is gone, so there is nothing to save and the editor may close.
    if (!line) return true;
    // The editor's text is turned back into a line of its speaker, the same form in which new
    // lines are stored.
    const message = writeLine(line.characterId, text);
    const changed = { message, displayMsg: message };
    this.forgetLine(line);
    core.change(key, changed);
    await core.saver.saveNow({ ...line, ...changed });
    // Not awaited: the edit is already saved, and the editor needn't wait for the engine to load.
    void this.restartAfterChange(line);
    return true;
  }

  /** Asks first. */
  deleteChatMsg(key: string): Promise<void> {
    const { core } = this;
    return core.attempt('Error', async () => {
      const question = 'Are you sure you want to delete this message? The chat will reload.';
      // The answer is the index of the button: 1 is 'Delete', and anything else leaves the line
      // alone.
      if ((await core.ask('Delete message', question, ['Cancel', 'Delete'])) !== 1) return;
      await core.untilReplied();
      // Looked up only after the waits, since the line may have changed or vanished while the
      // question was open or a reply was running.
      const line = core.find(key);
      if (!line) return;
      this.forgetLine(line);
      await core.delete(line);
      await this.restartAfterChange(line);
    });
  }

  editChatHistoryGroupName(): Promise<void> {
    return this.attempt(() => renameChat(this.core));
  }

  /** Shares the whole scene as a text. */
  async shareConvoHistory(): Promise<void> {
    const { core } = this;
    try {
      // The lines are read from the database, so pending saves have to be written first.
      await core.saver.flush();
      const lines = await (await core.database()).findChatHistoryBySessionId(core.sessionId);
      const path = `${TEMPORARY}/chat_history.txt`;
      const script = lines.map((line) => toScript(line, core.cast));
      await phone.files.writeText(path, script.join('\n'));
      await phone.share.open({ path });
    } catch (error) {
      // A failure is only logged; the user gets no alert.
      console.warn('The scene was not shared:', error);
    }
  }

  queueTTS(text: string, speakerId: string): void {
    this.voices.speak(this.core.findSpeaker(speakerId), text);
  }

  isSpeaking(): boolean {
    return !this.voices.areSilent;
  }

  stopSpeaking(): void {
    this.voices.stopSpeaking();
  }

  toggleTTSMode(): void {
    const speaksResponses = !this.core.state.speaksResponses;
    this.core.set({ speaksResponses });
    // Switching off also disposes of the voices, which ends more than the current line.
    if (!speaksResponses) this.voices.dispose();
  }

  protected async start(): Promise<void> {
    const { resources } = this.core;
    // Registered before the engine starts, so they are in place even if the start fails.
    resources.add(() => this.voices.dispose());
    resources.add(TaskMgrService.pauseBackgroundTasks());
    resources.add(closeWhenHidden(this.core, this.params.participants));
    await this.startEngine();
  }

  /** The chat or its scene may be deleted while it lies below other screens. New lines would be lost then. */
  protected override async onHistoryChange(): Promise<void> {
    const { core } = this;
    const database = await core.database();
    // A chat without lines may not be stored yet, so its missing group is no sign of deletion. The
    // scene itself is looked up in either case.
    const hasChat = !core.state.entries.length || (await database.findChatHistoryGroupBySessionId(core.sessionId));
    if (hasChat && (await database.findRoleplaySceneById(this.params.roleplayId))) return;
    // Pending saves are dropped before closing, because the chat or scene they belong to no longer
    // exists.
    core.saver.abandon();
    core.setInput('');
    await core.request({ kind: 'close' });
  }

  private async startEngine(): Promise<void> {
    const { core } = this;
    core.set({ engineError: null });
    try {
      if (!this.isRead) await openScene(core);
      this.isRead = true;
    } catch (error) {
      // The stored error also makes the next `comeBack` try again, even if the engine hasn't
      // changed.
      core.set({ engineError: messageOf(error) });
      core.alert('Error starting chat', error);
      return;
    }
    await core.engine.startRepl();
  }

  /** Before the line is changed or deleted: the page may be closed at any moment. */
  private forgetLine({ unsent }: ChatMessage): void {
    // An unsent line is not yet part of what the engine has read, so nothing needs to be forgotten
    // for it.
    if (!unsent) void this.core.engine.forgetChanged();
  }

  /** The engine reads the scene again after a change in a line that it knows. */
  private async restartAfterChange(line: ChatMessage): Promise<void> {
    const { core } = this;
    // The line may still be unsent when this begins and be sent during the wait, so its state is
    // checked afterwards. A deleted line is no longer found, and the one passed in decides.
    await core.untilReplied();
    // The model may have read the line meanwhile.
    if ((core.find(line.key) ?? line).unsent) return;
    core.move('engine changed');
    core.set({ loadProgress: 0, loadEstimate: -1 });
    // Needed again despite `forgetLine`: that call is skipped for a line that was unsent then, and
    // isn't awaited. Here the old state must be gone before the engine starts.
    await core.engine.forgetChanged();
    await core.engine.startRepl();
  }
}
