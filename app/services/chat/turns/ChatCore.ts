import { createStore, type StoreApi } from 'zustand/vanilla';
import type { AlertButton } from '../../../../phone/ports/alerts.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { Database } from '../../database/Database.ts';
import { NotificationService } from '../../notifications/NotificationService.ts';
import { ask, tell, translateError } from '../../utils/alerts.ts';
import { Cancelled, ChatEngine } from './ChatEngine.ts';
import { ChatHelpers } from './ChatHelpers.ts';
import { type ChatEvent, isModelsTurn, next } from './ChatPhase.ts';
import { ChatResources } from './ChatResources.ts';
import type { ChatMessage, ChatState } from './ChatState.ts';
import { Draft, joinTexts } from './Draft.ts';
import { MessageSaver } from './MessageSaver.ts';
import type { ScreenRequest } from './ScreenRequest.ts';

/** While a reply grows. */
const HAPTICS_EVERY_MS = 200;
const BUTTON_STYLES: Record<string, AlertButton['style']> = { Cancel: 'cancel', Delete: 'destructive' };

export interface ChatCoreOptions {
  /** May fail: the user is told then. */
  onRequest(request: ScreenRequest): void | Promise<void>;
}

/** What the parts of any chat share: state, draft, saver, engine, resources, and the ways to user and screen. */
export class ChatCore<State extends ChatState = ChatState> {
  readonly store: StoreApi<State>;
  readonly saver: MessageSaver;
  readonly engine: ChatEngine;
  readonly resources = new ChatResources();
  readonly helpers = new ChatHelpers(this.resources);
  /** Leaving asks first. Off only for removals that the chat starts itself. */
  leaveGuard = true;
  isInForeground = true;
  /** It closes to be opened again at once: versions of its newest reply, and their pictures, go on. */
  isReloading = false;
  /** All loaded messages stay, however many they are. */
  isReadingOlder = false;
  haptics = true;
  private latestTimestamp = 0;
  private lastPieceVibration = 0;

  constructor(
    readonly sessionId: string,
    initialState: State,
    private readonly screen: ChatCoreOptions,
    readonly draft = new Draft(sessionId),
  ) {
    this.store = createStore<State>(() => initialState);
    this.saver = new MessageSaver(this);
    this.engine = new ChatEngine(this);
  }

  get state(): State {
    return this.store.getState();
  }

  set(changes: Partial<State>): void {
    this.store.setState(changes);
  }

  get isClosed(): boolean {
    return this.state.phase === 'closed';
  }

  move(event: ChatEvent): void {
    const phase = next(this.state.phase, event);
    if (phase !== this.state.phase) this.setShared({ phase });
  }

  /** Settled when it is the user's turn; never when the chat closes before. */
  untilUsersTurn(): Promise<void> {
    return new Promise((resolve) => {
      const check = ({ phase }: ChatState) => {
        if (phase !== "user's turn" && phase !== 'closed') return;
        stop();
        if (phase !== 'closed') resolve();
      };
      const stop = this.store.subscribe(check);
      check(this.state);
    });
  }

  /** The same, but settled at once while the engine loads. */
  async untilReplied(): Promise<void> {
    if (isModelsTurn(this.state.phase)) await this.untilUsersTurn();
  }

  /** The message field has changed. The text outlives the chat until it is sent. */
  setInput(inputText: string): void {
    if (inputText === this.state.inputText) return;
    this.setShared({ inputText });
    this.draft.change(inputText);
  }

  /** For a text that wasn't sent. What has been typed since stays behind it. */
  putBack(text: string): void {
    this.draft.send('', this.state.inputText);
    this.setInput(joinTexts(text, this.state.inputText));
  }

  async save(): Promise<void> {
    await Promise.all([this.saver.flush(), this.draft.flush()]);
  }

  /** Stores what `draft.send` has got. Fails when the chat has closed: then it stays a draft. */
  storeSent(message: ChatMessage): Promise<ChatMessage> {
    return this.changeMessages(async () => {
      if (this.isClosed) throw new Cancelled();
      const stored = await this.saver.insert(message);
      this.draft.sent();
      return stored;
    });
  }

  /**
   * All that stores or deletes messages goes through this, or calls it afterwards: the draft belongs to the chat as long as
   * that has messages.
   */
  changeMessages<Result>(change: () => Promise<Result>): Promise<Result> {
    return this.draft.follow(change, async () => {
      const database = await this.database();
      return (await database.findChatHistoryBySessionId(this.sessionId, 0, null, 1)).length > 0;
    });
  }

  database(): Promise<Database> {
    return Database.getInstance();
  }

  /** The stored message, as the screen gets it. */
  toMessage(entry: ChatHistoryEntry): ChatMessage {
    this.latestTimestamp = Math.max(this.latestTimestamp, entry.timestamp);
    return { ...entry, key: String(entry.id), memory: null, lorebookContext: null, unsent: false };
  }

  /** A message that isn't stored yet. */
  newMessage(characterId: string, message = ''): ChatMessage {
    const timestamp = this.nextTimestamp();
    return {
      id: -timestamp,
      key: `new-${timestamp}`,
      sessionId: this.sessionId,
      timestamp,
      message,
      characterId,
      displayMsg: null,
      imgPath: null,
      nonLocal: 0,
      memory: null,
      lorebookContext: null,
      unsent: false,
    };
  }

  /** In `streaming` or `entries`. The other messages stay the same objects. */
  change(key: string, changes: Partial<ChatMessage>): void {
    const { streaming, entries } = this.state;
    if (streaming?.key === key) this.setShared({ streaming: { ...streaming, ...changes } });
    else if (entries.some((entry) => entry.key === key)) {
      this.setShared({ entries: entries.map((entry) => (entry.key === key ? { ...entry, ...changes } : entry)) });
    }
  }

  find(key: string): ChatMessage | undefined {
    const { streaming, entries } = this.state;
    return streaming?.key === key ? streaming : entries.find((entry) => entry.key === key);
  }

  /** Deletes a stored message, and removes it from the screen. */
  async delete(message: ChatMessage): Promise<void> {
    await this.saver.delete(message);
    this.setShared({ entries: this.state.entries.filter(({ key }) => key !== message.key) });
  }

  /** Returns at once. After the chat has closed the problem is only logged. */
  alert(title: string, problem: unknown): void {
    console.warn(`${title}:`, problem);
    if (!this.isClosed) tell(title, translateError(problem));
  }

  /** Never fails: the user is told. */
  async attempt<Result>(title: string, step: () => Promise<Result>): Promise<Result | undefined> {
    try {
      return await step();
    } catch (error) {
      this.alert(title, error);
      return undefined;
    }
  }

  /** Returns the index of the pressed button. */
  ask(title: string, message: string, buttons: string[]): Promise<number> {
    const shown = buttons.map((text) => ({ text, style: BUTTON_STYLES[text] }));
    return ask(title, message, shown);
  }

  /** True: the screen stays. The user is asked, and `leave` carries the removal out when they agree. */
  preventsLeaving(leave: () => void): boolean {
    if (!this.leaveGuard) return false;
    this.askToLeave().then((pressed) => {
      if (pressed !== 1) return;
      this.leaveGuard = false;
      leave();
    }, console.error);
    return true;
  }

  askToLeave(): Promise<number> {
    return this.ask('Confirm Exit', 'Are you sure you want to go back?', ['Cancel', 'OK']);
  }

  async request(request: ScreenRequest): Promise<void> {
    if (this.isClosed) return;
    if (request.kind === 'replace' || request.kind === 'close') this.leaveGuard = false;
    try {
      await this.screen.onRequest(request);
    } catch (error) {
      this.leaveGuard = true;
      throw error;
    }
  }

  /** `notifies`: with a notification when the app isn't in view. */
  passTurnToUser(notifies = true): void {
    this.move('turn over');
    if (notifies && !this.isInForeground) NotificationService.notifyVeyraCompletedResponse().catch(console.warn);
    this.vibrate('turn');
  }

  vibrate(event: 'piece' | 'turn'): void {
    if (!this.haptics) return;
    if (event === 'piece') {
      if (Date.now() - this.lastPieceVibration < HAPTICS_EVERY_MS) return;
      this.lastPieceVibration = Date.now();
    }
    const vibration = event === 'piece' ? phone.haptics.impact('light') : phone.haptics.notice('success');
    vibration.catch(() => {});
  }

  /** Later than every message of the chat, also when the clock was set back: messages are ordered by time. */
  private nextTimestamp(): number {
    this.latestTimestamp = Math.max(Date.now(), this.latestTimestamp + 1);
    return this.latestTimestamp;
  }

  private setShared(changes: Partial<ChatState>): void {
    this.set(changes as Partial<State>);
  }
}
