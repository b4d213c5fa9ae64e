import { createStore, type StoreApi } from 'zustand/vanilla';
import type { AlertButton } from '../../../../phone/ports/alerts.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { Database } from '../../database/Database.ts';
import { NotificationService } from '../../notifications/NotificationService.ts';
import { messageOf } from '../../utils/errors.ts';
import { ChatHelpers } from './ChatHelpers.ts';
import { type ChatEvent, next } from './ChatPhase.ts';
import type { ChatMessage, ChatState } from './ChatState.ts';
import type { ScreenRequest } from './ScreenRequest.ts';

/** A growing reply is felt, but doesn't rattle. */
const HAPTICS_EVERY_MS = 200;
const BUTTON_STYLES: Record<string, AlertButton['style']> = { Cancel: 'cancel', Delete: 'destructive' };

export interface ChatCoreOptions {
  /** May fail: the user is told then. */
  onRequest(request: ScreenRequest): void | Promise<void>;
  /** Interface texts in the user's language; without it they stay English. */
  translate?(text: string): string;
  /** That language's code. */
  language?(): string;
}

/** What the parts of any chat share: its state and messages, and the ways to user, screen and storage. */
export class ChatCore<State extends ChatState = ChatState> {
  readonly store: StoreApi<State>;
  readonly helpers = new ChatHelpers();
  /** Leaving asks first. Off only for removals that the chat starts itself. */
  leaveGuard = true;
  isInForeground = true;
  haptics = true;
  private latestTimestamp = 0;
  private lastPieceFelt = 0;

  constructor(
    readonly sessionId: string,
    initialState: State,
    private readonly screen: ChatCoreOptions,
  ) {
    this.store = createStore<State>(() => initialState);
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

  /** The user has the word. It never comes when the chat closes before. */
  untilUsersTurn(): Promise<void> {
    return new Promise((resolve) => {
      const look = ({ phase }: ChatState) => {
        if (phase !== "user's turn" && phase !== 'closed') return;
        stop();
        if (phase !== 'closed') resolve();
      };
      const stop = this.store.subscribe(look);
      look(this.state);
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

  /** Changes one message wherever it stands; all others stay the same objects. */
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

  t(text: string): string {
    return this.screen.translate?.(text) ?? text;
  }

  get language(): string {
    return this.screen.language?.() ?? 'en';
  }

  /** Nobody waits for it. After the chat has closed it is only logged. */
  alert(title: string, problem: unknown): void {
    console.warn(`${title}:`, problem);
    if (!this.isClosed) phone.alerts.show(this.t(title), this.t(messageOf(problem))).catch(console.error);
  }

  /** Never fails: what goes wrong is told. */
  async attempt<Result>(title: string, step: () => Promise<Result>): Promise<Result | undefined> {
    try {
      return await step();
    } catch (error) {
      this.alert(title, error);
      return undefined;
    }
  }

  /** Gives the index of the pressed button. */
  ask(title: string, message: string, buttons: string[]): Promise<number> {
    const shown = buttons.map((text) => ({ text: this.t(text), style: BUTTON_STYLES[text] }));
    return phone.alerts.show(this.t(title), this.t(message), shown, { cancelable: false });
  }

  /** True: the screen stays. The user is asked, and `leave` carries the removal out when he agrees. */
  holdsLeaving(leave: () => void): boolean {
    if (!this.leaveGuard) return false;
    this.ask('Confirm Exit', 'Are you sure you want to go back?', ['Cancel', 'OK']).then((pressed) => {
      if (pressed !== 1) return;
      this.leaveGuard = false;
      leave();
    }, console.error);
    return true;
  }

  async request(request: ScreenRequest): Promise<void> {
    if (!this.isClosed) await this.screen.onRequest(request);
  }

  /** The user has the word again. With `tells` he hears of it also when he isn't looking. */
  passTurnToUser(tells = true): void {
    this.move('turn over');
    if (tells && !this.isInForeground) NotificationService.notifyVeyraCompletedResponse().catch(console.warn);
    this.vibrate('turn');
  }

  vibrate(touch: 'piece' | 'turn'): void {
    if (!this.haptics) return;
    if (touch === 'piece') {
      if (Date.now() - this.lastPieceFelt < HAPTICS_EVERY_MS) return;
      this.lastPieceFelt = Date.now();
    }
    const felt = touch === 'piece' ? phone.haptics.impact('light') : phone.haptics.notice('success');
    felt.catch(() => {});
  }

  /** Later than every message of the chat, whatever the clock says: times are the order of a chat. */
  private nextTimestamp(): number {
    this.latestTimestamp = Math.max(Date.now(), this.latestTimestamp + 1);
    return this.latestTimestamp;
  }

  private setShared(changes: Partial<ChatState>): void {
    this.set(changes as Partial<State>);
  }
}
