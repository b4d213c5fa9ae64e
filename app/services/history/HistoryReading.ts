import type { Library } from '../characters/getAllCharacters.ts';
import type { ListedChat } from '../database/ChatTables.ts';
import { Database } from '../database/Database.ts';
import { hasHiddenParticipant } from '../roleplay/participants.ts';
import { type DrawerEntry, sessionEntry, unreadEntry } from './DrawerEntry.ts';

const UNREAD_PAGE = 10;
/** Fills a screen. Later pages are larger, for fast scrolling. */
const FIRST_PAGE = 10;
const PAGE = 50;

/** The entries so far. Unread messages are read first, then the stored chats. */
export interface HistoryReading {
  /** Messages that are due later aren't included. */
  readonly startedAt: number;
  readonly search: string;
  readonly unread: DrawerEntry[];
  readonly unreadRead: number;
  readonly hasMoreUnread: boolean;
  readonly sessions: DrawerEntry[];
  readonly sessionsRead: number;
  readonly hasMoreSessions: boolean;
}

export const startReading = (search = ''): HistoryReading => ({
  startedAt: Date.now(),
  search,
  unread: [],
  unreadRead: 0,
  hasMoreUnread: true,
  sessions: [],
  sessionsRead: 0,
  hasMoreSessions: true,
});

export const lengthOf = ({ unread, sessions }: HistoryReading) => unread.length + sessions.length;

/** Reads pages until the list has grown, and has at least this length. */
export async function readOn(from: HistoryReading, library: Library, length = 0): Promise<HistoryReading> {
  const least = Math.max(length, lengthOf(from) + 1);
  let reading = from;
  do {
    if (reading.hasMoreUnread) reading = await readUnread(reading, library);
    if (!reading.hasMoreUnread) reading = await readSessions(reading, library, length - lengthOf(reading));
  } while (lengthOf(reading) < least && reading.hasMoreSessions);
  return reading;
}

async function readUnread(reading: HistoryReading, { visible }: Library): Promise<HistoryReading> {
  const database = await Database.getInstance();
  const messages = await database.getAllUnreadMessages(reading.unreadRead, UNREAD_PAGE, reading.startedAt);
  const entries = messages.flatMap((message) => {
    const character = visible.find(({ id }) => id === message.characterId);
    return character ? [unreadEntry(message, character)] : [];
  });
  return {
    ...reading,
    unread: [...reading.unread, ...entries],
    unreadRead: reading.unreadRead + messages.length,
    hasMoreUnread: messages.length === UNREAD_PAGE,
  };
}

/** Also those that the list hasn't loaded. */
export async function readAllUnread(library: Library): Promise<DrawerEntry[]> {
  let reading = startReading();
  while (reading.hasMoreUnread) reading = await readUnread(reading, library);
  return reading.unread;
}

async function readSessions(reading: HistoryReading, library: Library, missing: number) {
  const { search, sessions, sessionsRead } = reading;
  const database = await Database.getInstance();
  const limit = Math.max(sessionsRead ? PAGE : FIRST_PAGE, missing);
  const chats = await database.getChatHistoryGroups(search, sessionsRead, limit);
  // A chat that was continued meanwhile has moved others into this page.
  const known = new Set(sessions.map(({ sessionId }) => sessionId));
  const entries = await Promise.all(
    chats.filter(({ sessionId }) => !known.has(sessionId)).map((chat) => describeChat(chat, library, database)),
  );
  return {
    ...reading,
    sessions: [...sessions, ...entries.filter((entry) => entry !== undefined)],
    sessionsRead: sessionsRead + chats.length,
    hasMoreSessions: chats.length === limit,
  };
}

/** Undefined for chats of deleted scenes and of hidden characters. */
async function describeChat(chat: ListedChat, library: Library, database: Database) {
  const { everybody, visible } = library;
  if (chat.roleplayId !== null) {
    const scene = await database.findRoleplaySceneById(chat.roleplayId);
    return scene && !hasHiddenParticipant(scene, library) ? sessionEntry(chat, undefined, scene) : undefined;
  }
  const character = everybody.find(({ id }) => id === chat.characterId);
  return !character || visible.includes(character) ? sessionEntry(chat, character) : undefined;
}

export function leaveOut(reading: HistoryReading, sessionId: string): HistoryReading {
  const isOther = (entry: DrawerEntry) => entry.sessionId !== sessionId;
  const sessions = reading.sessions.filter(isOther);
  return {
    ...reading,
    unread: reading.unread.filter(isOther),
    sessions,
    sessionsRead: reading.sessionsRead - (reading.sessions.length - sessions.length),
  };
}
