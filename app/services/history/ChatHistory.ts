import { createStore } from 'zustand/vanilla';
import { EVENT_MESSAGE_STORED, EVENT_REFRESH_CHAT_HISTORY, EVENT_SETTING_CHANGED } from '../../config/channels.ts';
import type { Character } from '../../models/characters/Character.ts';
import { type Library, readLibrary } from '../characters/getAllCharacters.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { loadSubsystem } from '../subsystems.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { areObjectsEqual } from '../utils/values.ts';
import { type DrawerEntry, keyOf } from './DrawerEntry.ts';
import { type HistoryReading, leaveOut, readOn, startReading } from './HistoryReading.ts';
import { recentCharacters } from './recentCharacters.ts';
import { deleteChat, deleteUnread, markAsRead } from './storedChats.ts';

export interface ChatHistoryState {
  /** The newest first. */
  entries: DrawerEntry[];
  /** Everybody, for opening what is listed. */
  characters: Character[];
  recentCharacters: Character[];
  /** As typed. */
  search: string;
  /** What the entries were searched for. */
  searched: string;
  loading: boolean;
  /** Enough to offer doing something with all of them. */
  hasManyUnread: boolean;
}

const MANY_UNREAD = 5;
/** Typing rests this long before the search starts. */
const SEARCH_DELAY_MS = 100;

/** The list of all chats and unread messages. What it shows stays until what replaces it has been read. */
export class ChatHistory {
  readonly store = createStore<ChatHistoryState>(() => ({
    entries: [],
    characters: [],
    recentCharacters: [],
    search: '',
    searched: '',
    loading: true,
    hasManyUnread: false,
  }));
  private reading: HistoryReading = startReading();
  private library: Promise<Library> | undefined;
  private loading: Promise<void> | undefined;
  private searchTimer: ReturnType<typeof setTimeout> | undefined;

  /** Loads, and follows what happens to the chats until the returned function is called. */
  begin(): () => void {
    const endings = [
      deviceEvents.on(EVENT_REFRESH_CHAT_HISTORY, () => this.reInit()),
      deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
        if (key === UserSettingKey.SHOW_NSFW) void this.reInit();
      }),
    ];
    void this.reInit();
    return () => {
      for (const end of endings) end();
      clearTimeout(this.searchTimer);
    };
  }

  /** While the list shows, also what is being written appears in it. The returned function ends that. */
  follow(): () => void {
    void this.reInit();
    return deviceEvents.on(EVENT_MESSAGE_STORED, () => this.reInit());
  }

  /** Reads everything anew, as far as it was shown. */
  reInit(): Promise<void> {
    this.library = undefined;
    return this.load(startReading(this.store.getState().search), this.store.getState().entries.length);
  }

  /** Does nothing while a load runs: the list asks again when it has grown. */
  loadMoreChatHistory(): Promise<void> {
    if (this.loading) return this.loading;
    const { hasMoreUnread, hasMoreSessions } = this.reading;
    return hasMoreUnread || hasMoreSessions ? this.load(this.reading) : Promise.resolve();
  }

  setSearch(search: string): void {
    this.store.setState({ search });
    clearTimeout(this.searchTimer);
    this.searchTimer = setTimeout(() => this.load(startReading(search)), SEARCH_DELAY_MS);
  }

  /** `withMemories`: nobody remembers it either. */
  async deleteChatHistory({ sessionId }: DrawerEntry, withMemories = false): Promise<void> {
    // Also the unread messages that would have continued it.
    await deleteChat(
      sessionId,
      this.unreadEntries().filter((unread) => unread.sessionId === sessionId),
    );
    if (withMemories) await (await loadSubsystem('LongTermMemoryService')).forgetChats(sessionId);
    this.reading = leaveOut(this.reading, sessionId);
    this.store.setState(({ entries }) => ({ entries: entries.filter((other) => other.sessionId !== sessionId) }));
    // That load may have read the chat before it was gone.
    if (this.loading) await this.reInit();
    // The chat may be open.
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  }

  async markAllAsRead(): Promise<void> {
    for (const entry of this.unreadEntries()) await markAsRead(entry);
    await this.reInit();
  }

  async deleteAllUnread(): Promise<void> {
    await Promise.all(this.unreadEntries().map(deleteUnread));
    await this.reInit();
  }

  private unreadEntries(): DrawerEntry[] {
    return this.store.getState().entries.filter(({ unreadMsgId }) => unreadMsgId !== null);
  }

  /** The load started last wins; the others end without a trace. */
  private load(from: HistoryReading, length?: number): Promise<void> {
    // What is only read anew needs no sign.
    this.store.setState({ loading: !length });
    this.library ??= readLibrary();
    const loading: Promise<void> = this.read(from, this.library, length).then(
      (show) => this.finish(loading, show),
      (error) => {
        this.library = undefined;
        this.finish(loading, () => tell('Error loading chat history', messageOf(error)));
      },
    );
    this.loading = loading;
    return loading;
  }

  private finish(loading: Promise<void>, show: () => void): void {
    if (this.loading !== loading) return;
    // Whoever sees the result may ask for more at once.
    this.loading = undefined;
    show();
  }

  private async read(from: HistoryReading, loaded: Promise<Library>, length?: number): Promise<() => void> {
    const library = await loaded;
    const reading = await readOn(from, library, length);
    return () => this.show(reading, library);
  }

  private show(reading: HistoryReading, { everybody, offered }: Library): void {
    this.reading = reading;
    const before = this.store.getState();
    const shown = new Map(before.entries.map((entry) => [keyOf(entry), entry]));
    const entries = [...reading.unread, ...reading.sessions]
      .sort((one, other) => other.date - one.date)
      .map((entry) => {
        // Rows whose entry stays the same aren't drawn again.
        const old = shown.get(keyOf(entry));
        return old && areObjectsEqual(old, entry) ? old : entry;
      });
    this.store.setState({
      entries,
      characters: everybody,
      recentCharacters: reading.search.trim() ? before.recentCharacters : recentCharacters(entries, offered),
      searched: reading.search,
      loading: false,
      hasManyUnread: reading.unread.length > MANY_UNREAD,
    });
  }
}
