/*
 * Runs the database class against a real instance and checks what callers can observe: the order
 * and search of the chat history, rollback of failed batches, time limits and replaced rows. All
 * tests share one instance, opened once when the module loads. Chat groups and messages are
 * cleared before each test, but scenes, events, unread messages and impressions stay, so tests
 * that read those whole tables depend on what earlier ones left.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { Database } from './Database.ts';

const database = await Database.getInstance();

beforeEach(async () => {
  await database.deleteAllChatHistoryGroups();
  await database.deleteAllChatHistories();
});

/**
 * A null roleplayId makes an ordinary chat, a number a scene. `created` is 1, unlike the message
 * times in the listing test, so a listed 16 there can only come from a message.
 */
async function addSession(sessionId: string, name: string, roleplayId: number | null = null): Promise<void> {
  await database.insertOrUpdateChatHistoryGroup({
    sessionId,
    name,
    displayPrompt: null,
    characterId: 'veyra',
    overrideGreeting: null,
    overrideScene: null,
    created: 1,
    roleplayId,
    metaData: null,
  });
}

async function addMessage(sessionId: string, timestamp: number, message: string, characterId = 'user'): Promise<void> {
  await database.insertChatHistory({ sessionId, timestamp, message, characterId });
}

test('opening happens once', async () => {
  expect(await Database.getInstance()).toBe(database);
});

test('the history lists each session once, by its latest message', async () => {
  await addSession('a', 'Sailing');
  await addSession('b', 'Cooking');
  await addSession('empty', 'Sailing too');
  await addMessage('a', 10, 'first');
  await addMessage('a', 20, 'twin');
  // Same timestamp as "twin": the message stored later must win, and the session must still be
  // listed once.
  await addMessage('a', 20, '100% sure');
  await addMessage('b', 15, 'Soup');
  const listed = async (search?: string) =>
    (await database.getChatHistoryGroups(search)).map((chat) => chat.latestChatMsg);
  // The session "empty" has a group but no messages, so it isn't listed, not even when "SAIL"
  // matches its name below.
  expect(await listed()).toEqual(['100% sure', 'Soup']);
  expect(await listed('  ')).toEqual(['100% sure', 'Soup']);
  expect(await listed('SAIL')).toEqual(['100% sure']);
  expect(await listed('soup')).toEqual(['Soup']);
  // "first" is in session a, but isn't its latest message, so the search doesn't find it.
  expect(await listed('first')).toEqual([]);
  const translated = { sessionId: 'b', timestamp: 16, message: 'Soup', displayMsg: 'Suppe', characterId: 'user' };
  await database.insertChatHistory(translated);
  // The translated text is shown, but both it and the original can be searched for.
  expect([await listed('suppe'), await listed('soup')]).toEqual([['Suppe'], ['Suppe']]);
  // The second entry of the list: a is at 20, b now at 16.
  expect(await database.getChatHistoryGroups(null, 1, 1)).toMatchObject([{ sessionId: 'b', created: 16 }]);
});

test('the history follows its messages, also when the latest ones go', async () => {
  const order = async () => (await database.getChatHistoryGroups()).map((chat) => chat.latestChatMsg);
  await addSession('a', 'A');
  await addSession('b', 'B');
  await addMessage('a', 30, 'a new');
  // Stored after "a new" but with an earlier time: the timestamp decides, not the order of
  // insertion.
  await addMessage('a', 10, 'a old');
  await addMessage('b', 20, 'b');
  expect(await order()).toEqual(['a new', 'b']);
  const latest = await database.getLatestMessageForSessionId('a');
  await database.deleteChatHistoryById(latest?.id ?? 0);
  // Without its message at 30, a falls back to the one at 10 and so behind b at 20.
  expect(await order()).toEqual(['b', 'a old']);
  await database.deleteAllChatHistories();
  expect(await order()).toEqual([]);
  await addMessage('a', 5, 'a again');
  await database.deleteChatHistoryBySessionId('a');
  expect(await order()).toEqual([]);
});

test.each([
  ['привет', 'Скажи «Привет»'],
  ['ПРИВЕТ', 'привет'],
  ['οδοσ', 'ΟΔΟΣ'],
  ['istanbul', 'İstanbul'],
  ['elodie', 'Élodie'],
  ['Łódź', 'LODZ'],
  ['KIP', 'ＫＩＰ'],
  ['ｋｉｐ', 'KIP'],
  ['がく', 'がく'],
  ['straße', 'STRAßE'],
  ['100%sure', '100 % Sure'],
  ['a[b]*?^-', 'A[B]*?^-'],
])('a search for "%s" finds "%s" and nothing else', async (search, message) => {
  await addSession('found', '');
  await addSession('other', '');
  await addMessage('found', 1, message);
  // The names are empty, so only messages can match. If the special characters of the last search
  // were dropped, "ab" would be left and would find this message too.
  await addMessage('other', 1, 'ab-');
  expect(await database.getChatHistoryGroups(search)).toMatchObject([{ sessionId: 'found' }]);
});

test('a chat goes with all its messages, or stays whole', async () => {
  await addSession('a', 'A');
  await addMessage('a', 1, 'word');
  // As a value in a batch, this refers to the id inserted by another statement. The cast gets it
  // past the type checker, so that the call fails and the rollback can be seen.
  const impossible = { insertIdOf: 9 } as unknown as number;
  await expect(database.deleteChat('a', [impossible])).rejects.toThrow();
  expect(await database.getChatHistoryGroups()).toMatchObject([{ name: 'A', latestChatMsg: 'word' }]);
  await database.deleteChat('a', []);
  expect(await database.getNumberOfChatHistoryMessages()).toBe(0);
});

test('a slice of a session holds its newest messages, oldest first', async () => {
  for (let time = 1; time <= 100; time++) await addMessage('a', time, `${time}`);
  // Taking the first and the last time checks the order as well as the limits.
  const times = (messages: { timestamp: number }[]) => [messages[0]?.timestamp, messages.at(-1)?.timestamp];
  expect(times(await database.findChatHistoryBySessionId('a', 0, null, 30))).toEqual([71, 100]);
  // The upper limit is inclusive: 30 messages up to 70 are 41 to 70.
  expect(times(await database.findChatHistoryBySessionId('a', 0, 70, 30))).toEqual([41, 70]);
  expect(times(await database.findChatHistoryBySessionId('a', 50))).toEqual([51, 100]);
  expect((await database.getLatestMessageForSessionId('a'))?.message).toBe('100');
});

test('a character’s messages are those outside scenes', async () => {
  await addSession('chat', '');
  await addSession('scene', '', 1);
  await addMessage('chat', 1, 'old', 'veyra');
  await addMessage('chat', 2, 'new', 'veyra');
  await addMessage('scene', 3, 'act', 'veyra');
  // No group exists for "gone". Its message is missing from the list, but counts below: four
  // messages in three sessions.
  await addMessage('gone', 4, 'lost', 'veyra');
  const messages = await database.CHAT.getChatHistoriesByCharacterId('veyra');
  expect(messages.map(({ message }) => message)).toEqual(['new', 'old']);
  expect(await database.CHAT.countCharacterMessages('veyra')).toBe(4);
  expect(await database.CHAT.countCharacterSessions('veyra')).toBe(3);
});

test('a scene and its characters are saved in one transaction, and remaining characters keep their ids', async () => {
  const scene = {
    name: 'Harbour',
    description: '',
    image: null,
    backgroundImage: null,
    chatBackgroundImage: null,
    participants: '',
    interactivity: null,
    attachedLorebookIds: null,
    basicMode: true,
  };
  const person = (name: string, id = 0) => ({ id, name, description: null });
  // The null name makes storing this character fail. Ann comes before it in the list, so an empty
  // scene table afterwards shows that the scene was rolled back too.
  const nameless = person(null as unknown as string);
  await expect(database.insertRoleplayScene(scene, [person('Ann'), nameless])).rejects.toThrow();
  expect(await database.getAllRoleplayScenes()).toEqual([]);
  const id = (await database.insertRoleplayScene(scene, [person('Ann'), person('Bo')]))[0]?.insertId ?? 0;
  const [, bo] = await database.findRoleplaySceneCharactersBySceneId(id);
  if (!bo) throw new Error('Bo is gone');
  await expect(database.updateRoleplayScene({ ...scene, id }, [nameless])).rejects.toThrow();
  // An id of 0 marks a new character. Bo's id is passed on, so his row is renamed; Ann isn't in
  // the list and is removed.
  await database.updateRoleplayScene({ ...scene, id }, [person('Boris', bo.id), person('Cy')]);
  const after = await database.findRoleplaySceneCharactersBySceneId(id);
  expect(after).toMatchObject([{ id: bo.id, name: 'Boris' }, { name: 'Cy' }]);
  await database.updateRoleplayScene({ ...scene, id, basicMode: false });
  // Written as a boolean, read back as a number.
  expect(await database.findRoleplaySceneById(id)).toMatchObject({ name: 'Harbour', basicMode: 0 });
  await database.deleteRoleplaySceneById(id);
  expect(await database.getAllRoleplaySceneCharacters()).toEqual([]);
});

test('an event keeps its instant', async () => {
  const time = '2024-05-01T13:45:00.000Z';
  await database.insertEvent('Tea', time, null);
  // Both ends of the range equal the event's time, so the limits must be inclusive.
  const [event] = await database.findEventsBetweenDates(new Date(time), new Date(time));
  expect(event?.eventDateTime?.toISOString()).toBe(time);
});

test('an unread message shows once it is due', async () => {
  // Only Date is faked: other timers keep running, so asynchronous work that waits for them can
  // still finish.
  vi.useFakeTimers({ now: 1000, toFake: ['Date'] });
  await database.insertUnreadMessage(1000, 'Hey', 'veyra', 's');
  // Due at 1000 and the clock stands at 1000: not shown yet, only from 1001. The query by
  // character ignores the due time.
  expect(await database.getAllUnreadMessages()).toEqual([]);
  expect(await database.findUnreadMessagesByCharacterId('veyra')).toHaveLength(1);
  vi.setSystemTime(1001);
  expect(await database.getAllUnreadMessages()).toMatchObject([{ message: 'Hey', sessionId: 's' }]);
  vi.useRealTimers();
});

test('a character has one impression of the user', async () => {
  await database.insertOrUpdateImpression('veyra', 'Shy', 1);
  await database.insertOrUpdateImpression('veyra', 'Bold', 2);
  // The whole table is compared, so the second call must have replaced both text and time instead
  // of adding a row.
  expect(await database.getAllCharImpressions()).toEqual([
    { characterId: 'veyra', impression: 'Bold', maxTimestamp: 2 },
  ]);
});
