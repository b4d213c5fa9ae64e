import type { StoreApi } from 'zustand/vanilla';
import { NO_ANSWER } from '../../../../phone/ports/PendingCalls.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { EVENT_DEVICE_BACK, EVENT_REFRESH_CHAT_HISTORY } from '../../../config/channels.ts';
import { closeBeforeRestore } from '../../backup/closeBeforeRestore.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import type { ChatCore } from './ChatCore.ts';
import type { ChatState } from './ChatState.ts';
import { loadOlder } from './olderMessages.ts';
import { applyCommonPreferences, type ChatPreferences, followPreferences, followSampler } from './preferences.ts';
import { shareReplLog } from './shareReplLog.ts';
import { watchPerformance } from './watchPerformance.ts';

/**
 * An open chat of any kind, without its screen. The screen creates it, draws `store`, calls `open` when it shows and
 * `close` when it is gone. Operations never fail: the user is told in an alert. Messages are named by their `key`.
 */
export abstract class Chat<State extends ChatState, Core extends ChatCore<State> = ChatCore<State>> {
  readonly store: StoreApi<State>;

  protected constructor(protected readonly core: Core) {
    this.store = core.store;
  }

  async open(): Promise<void> {
    const { core } = this;
    const holder = `chat-${crypto.randomUUID()}`;
    phone.awake.hold(holder).catch(console.warn);
    core.resources.add(() => phone.awake.release(holder));
    core.resources.add(closeBeforeRestore(() => this.close()));
    core.resources.add(
      phone.appState.on('change', (state) => {
        core.isInForeground = state === 'active';
        // A hidden page may be closed without another event.
        if (!core.isInForeground) core.save().catch(console.error);
      }),
    );
    core.resources.add(
      deviceEvents.on(EVENT_DEVICE_BACK, () => {
        if (core.state.engineError?.includes(NO_ANSWER)) this.startAgain().catch(console.warn);
      }),
    );
    core.resources.add(
      deviceEvents.on(EVENT_REFRESH_CHAT_HISTORY, () => {
        this.onHistoryChange().catch(console.warn);
      }),
    );
    core.resources.add(followPreferences((changed) => this.applyPreferences(changed)));
    core.resources.add(followSampler(() => this.comeBack()));
    watchPerformance(core).then((stop) => core.resources.add(stop), console.warn);
    await this.start();
  }

  /** Saves what is pending and releases everything, also when opening hasn't finished. */
  async close(): Promise<void> {
    const { core } = this;
    if (core.isClosed) return;
    core.move('chat closed');
    const saved = core.draft.close(() => core.save());
    if (!core.isReloading) core.engine.forgetOutdated();
    core.engine.unloadChat();
    core.resources.release();
    await saved;
    this.refreshLists();
  }

  /** The user is back from other screens, where they may have changed the engine. */
  abstract comeBack(): Promise<void>;

  /** For every removal of the screen, before it happens: see `ChatCore`. */
  preventsLeaving(leave: () => void): boolean {
    this.refreshLists();
    return this.core.preventsLeaving(leave);
  }

  /** For the header's back arrow, before it goes back. */
  leaveWithoutAsking(): void {
    this.core.leaveGuard = false;
  }

  setInput(text: string): void {
    this.core.setInput(text);
  }

  /** For the end of the list: adds up to 30 older messages. */
  loadOlder(): Promise<void> {
    return this.attempt(() => loadOlder(this.core));
  }

  /** While the user reads further up, all loaded messages stay. */
  setReadingOlder(isReading: boolean): void {
    this.core.isReadingOlder = isReading;
  }

  /** Shares the engine's log with another app. */
  shareReplLog(): Promise<void> {
    return shareReplLog(this.core.sessionId);
  }

  protected abstract start(): Promise<void>;

  /** The chat may have been deleted, or got messages from outside. */
  protected async onHistoryChange(): Promise<void> {}

  /** The device had ended while the chat was being started. */
  protected startAgain(): Promise<void> {
    return this.core.engine.startRepl();
  }

  /** Never fails: the user is told. */
  protected attempt<Result>(step: () => Promise<Result>): Promise<Result | undefined> {
    return this.core.attempt('Error', step);
  }

  /** Of what shows this chat. */
  protected refreshLists(): void {
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  }

  protected applyPreferences(preferences: ChatPreferences): void {
    applyCommonPreferences(this.core, preferences);
  }
}
