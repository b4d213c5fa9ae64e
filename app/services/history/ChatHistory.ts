import { createStore } from 'zustand/vanilla';
import { EVENT_REFRESH_CHAT_HISTORY } from '../../config/channels.ts';
import type { Character } from '../../models/characters/Character.ts';
import { getAllCharacters } from '../characters/getAllCharacters.ts';
import { deviceEvents } from '../deviceEvents.ts';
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
  private characters: Promise<Character[]> | undefined;
  private loading: Promise<void> | undefined;
  private searchTimer: ReturnType<typeof setTimeout> | undefined;

  /** Loads, and follows what happens to the chats until the returned function is called. */
  begin(): () => void {
    const stop = deviceEvents.on(EVENT_REFRESH_CHAT_HISTORY, () => this.reInit());
    void this.reInit();
    return () => {
      stop();
      clearTimeout(this.searchTimer);
    };
  }

  /** Reads everything anew, as far as it was shown. */
  reInit(): Promise<void> {
    this.characters = undefined;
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

  async deleteChatHistory(entry: DrawerEntry): Promise<void> {
    const { sessionId } = entry;
    // Also the unread messages that would have continued it.
    await deleteChat(
      sessionId,
      this.unreadEntries().filter((unread) => unread.sessionId === sessionId),
    );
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
    this.store.setState({ loading: true });
    this.characters ??= getAllCharacters();
    const loading: Promise<void> = this.read(from, this.characters, length).then(
      (show) => this.finish(loading, show),
      (error) => {
        this.characters = undefined;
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

  private async read(from: HistoryReading, loaded: Promise<Character[]>, length?: number): Promise<() => void> {
    const characters = await loaded;
    const reading = await readOn(from, characters, length);
    return () => this.show(reading, characters);
  }

  private show(reading: HistoryReading, characters: Character[]): void {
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
      characters,
      recentCharacters: reading.search.trim() ? before.recentCharacters : recentCharacters(entries, characters),
      searched: reading.search,
      loading: false,
      hasManyUnread: reading.unread.length > MANY_UNREAD,
    });
  }
}
