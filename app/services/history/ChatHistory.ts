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
import { type HistoryReading, leaveOut, readAllUnread, readOn, startReading } from './HistoryReading.ts';
import { recentCharacters } from './recentCharacters.ts';
import { deleteChat, deleteUnread, markAsRead } from './storedChats.ts';

export interface ChatHistoryState {
  /** The newest first. */
  entries: DrawerEntry[];
  /** Also hidden ones, which may have chats. */
  characters: Character[];
  recentCharacters: Character[];
  /** The text of the search field. */
  search: string;
  /** The search that led to the entries. */
  searched: string;
  loading: boolean;
  /** More than five: the list offers actions for all of them. */
  hasManyUnread: boolean;
}

const MANY_UNREAD = 5;
/** After the last key press. */
const SEARCH_DELAY_MS = 100;

/** The list of all chats and unread messages. Entries stay until new ones are loaded. */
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

  /** Loads the list and keeps it up to date, until the returned function is called. */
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

  /** Also updates the list for each stored message, until the returned function is called. For the visible list. */
  follow(): () => void {
    void this.reInit();
    return deviceEvents.on(EVENT_MESSAGE_STORED, () => this.reInit());
  }

  /** Loads as many entries again as there are. */
  reInit(): Promise<void> {
    this.library = undefined;
    return this.load(startReading(this.store.getState().search), this.store.getState().entries.length);
  }

  /** Ignored during a load: the list asks again after that. */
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

  /** `withMemories`: also deletes what characters remember of it. */
  async deleteChatHistory({ sessionId }: DrawerEntry, withMemories = false): Promise<void> {
    const memories = withMemories ? await loadSubsystem('LongTermMemoryService') : undefined;
    // First: if the page is closed meanwhile, the chat is still listed.
    await memories?.forgetChats(sessionId);
    // Together with its unread messages.
    await deleteChat(
      sessionId,
      this.unreadEntries().filter((unread) => unread.sessionId === sessionId),
    );
    // Again: a reply may have ended meanwhile, and become a new memory.
    await memories?.forgetChats(sessionId);
    this.reading = leaveOut(this.reading, sessionId);
    this.store.setState(({ entries }) => ({ entries: entries.filter((other) => other.sessionId !== sessionId) }));
    // The running load may still contain the deleted chat.
    if (this.loading) await this.reInit();
    // For the chat's own screen, which may be open.
    deviceEvents.emit(EVENT_REFRESH_CHAT_HISTORY, undefined);
  }

  async markAllAsRead(): Promise<void> {
    for (const entry of await readAllUnread(await readLibrary())) await markAsRead(entry);
    await this.reInit();
  }

  async deleteAllUnread(): Promise<void> {
    await Promise.all((await readAllUnread(await readLibrary())).map(deleteUnread));
    await this.reInit();
  }

  private unreadEntries(): DrawerEntry[] {
    return this.store.getState().entries.filter(({ unreadMsgId }) => unreadMsgId !== null);
  }

  /** The latest load wins; the results of others are dropped. */
  private load(from: HistoryReading, length?: number): Promise<void> {
    // Reloading the same entries isn't shown.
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
    // Subscribers may request more at once.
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
        // Rows with the same entry object aren't rendered again.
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
