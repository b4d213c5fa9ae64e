/*
 * Checks lorebooks from reading a file to placing what activates, mostly through
 * STWorldInfoService. The helper entry builds an entry that the word "dragon" activates, scan
 * returns the contents of what activated, and isFound tells whether a single entry did. Timed
 * effects outlive a service, so each built entry gets a uid of its own unless a test sets one.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { getStringHash } from '../../utils/getStringHash.ts';
import { STWorldInfoService } from './STWorldInfoService.ts';
import { type WorldInfoEntry, WorldInfoLogic, WorldInfoPosition } from './WorldInfoEntry.ts';

let uids = 0;

/**
 * The given fields come last and replace the defaults. They may have wrong types, because values
 * from a file may too.
 */
const entry = (fields: Partial<WorldInfoEntry> | Record<string, unknown>): WorldInfoEntry => ({
  group: '',
  uid: uids++,
  groupWeight: 1,
  world: '',
  content: 'Dragons sleep.',
  keys: ['dragon'],
  keysecondary: [],
  selective: true,
  order: 0,
  probability: 100,
  ...fields,
});

async function scan(entries: WorldInfoEntry[], ...messages: string[]): Promise<string[]> {
  const { allActivatedEntries } = await new STWorldInfoService(entries).checkWorldInfo(messages);
  return [...allActivatedEntries].map(({ content }) => content);
}

const isFound = async (fields: Record<string, unknown>, ...messages: string[]) =>
  (await scan([entry(fields)], ...messages)).length === 1;

// Otherwise the fixed Math.random and the watched alerts would reach into later tests.
afterEach(() => {
  vi.restoreAllMocks();
});

const read = (entries: unknown) => STWorldInfoService.parseSTLorebookJson(JSON.stringify({ entries }));

// JavaScript lists integer keys first and ascending, so the entries come as 2, 10, x. An empty
// list of keys and an empty group are kept, while the null of scanDepth becomes undefined.
test('a lorebook gives its entries, numbered ones first, with what they leave out', async () => {
  const one = { uid: 0, content: '', key: ['owl'], keysecondary: [], scanDepth: null };
  expect(await read({ 10: one, x: { ...one, uid: 1, group: '', groupWeight: 0, keys: [] }, 2: one })).toMatchObject([
    { uid: 0, content: '', keys: ['owl'], group: 'default', groupWeight: 1, selective: true, probability: 100 },
    { uid: 0 },
    { uid: 1, keys: [], group: '', groupWeight: 0, scanDepth: undefined },
  ]);
});

// Lists are accepted like objects, with the index as the entry's number. An entry that is null is
// read as an empty one, so its uid is the first thing missed.
test.each([
  [{ entries: { 7: { content: 'a', keys: [] } } }, 'Error: Entry 7 is missing a UID'],
  [{ entries: [{ uid: 0, content: null }] }, 'Error: Entry 0 is missing content'],
  [{ entries: [{ uid: 0, content: '' }] }, 'Error: Entry 0 is missing keys'],
  [{ entries: [{ uid: 0, content: '', keys: [], secondary_keys: [] }] }, 'Error: Entry 0 is missing keysecondary'],
  [{ entries: [null] }, 'Error: Entry 0 is missing a UID'],
  [{ entries: null }, 'Error: Entries object not found in STLorebook JSON'],
  [null, 'Error: Entries object not found in STLorebook JSON'],
])('the user hears what is wrong with a lorebook: %j', async (book, message) => {
  const show = vi.spyOn(phone.alerts, 'show');
  expect(await STWorldInfoService.parseSTLorebookJson(JSON.stringify(book))).toEqual([]);
  expect(show).toHaveBeenCalledExactlyOnceWith(`Failed to parse STLorebook JSON: ${message}`);
});

// The unescaped slash inside "/a/b/" makes it plain text, which ignores case here; the invalid
// expression "/(/" is plain text as well. A delay of 2 holds back an entry in a chat of one
// message, a delay of 1 doesn't. A probability of -1 counts only with useProbability.
test.each<[Record<string, unknown>, string, boolean]>([
  [{ keys: ['/dragons?/i'] }, 'A DRAGON!', true],
  [{ keys: ['/dragons?/'] }, 'A DRAGON!', false],
  [{ keys: ['/a\\/b/'] }, 'a/b', true],
  [{ keys: ['/a/b/'] }, 'ab', false],
  [{ keys: ['/a/b/'] }, 'see /A/b/', true],
  [{ keys: ['/(/'] }, 'a smile /(/', true],
  [{ keys: ['', 7, null, 'dragon'] }, 'A dragon', true],
  [{ keys: 'dragon' }, 'A dragon', false],
  [{ keys: ['Dragon'], caseSensitive: true }, 'A dragon', false],
  [{ keys: [' cat '], matchWholeWords: true }, 'concatenate', false],
  [{ keys: ['cat'], matchWholeWords: true }, 'a bobcat', false],
  [{ keys: ['cat'], matchWholeWords: true }, 'a category', false],
  [{ keys: ['cat'], matchWholeWords: true }, 'concatenate the cat.', true],
  [{ keys: ['black cat'], matchWholeWords: true }, 'black cats', true],
  [{ disable: true, constant: true }, 'dragon', false],
  [{ constant: true }, 'nothing', true],
  [{ decorators: ['@@dont_activate'], constant: true }, 'dragon', false],
  [{ decorators: ['@@activate'] }, 'nothing', true],
  [{ delayUntilRecursion: 1, constant: true }, 'dragon', false],
  [{ scanDepth: 0 }, 'dragon', false],
  [{ delay: 2 }, 'dragon', false],
  [{ delay: 1 }, 'dragon', true],
  [{ probability: -1, useProbability: true }, 'dragon', false],
  [{ probability: -1 }, 'dragon', true],
])('the entry %j in "%s": %s', async (fields, message, expected) => {
  expect(await isFound(fields, message)).toBe(expected);
});

test('secondary keys combine in four ways', async () => {
  const { AND_ANY, NOT_ALL, NOT_ANY, AND_ALL } = WorldInfoLogic;
  const found = async (message: string) => {
    // The enum's reverse mapping gives each entry the name of its logic as content, so the results
    // show which ones activated.
    const entries = [AND_ANY, NOT_ALL, NOT_ANY, AND_ALL].map((selectiveLogic) =>
      entry({ selectiveLogic, keysecondary: ['fire', '/ice/'], content: WorldInfoLogic[selectiveLogic] }),
    );
    return scan(entries, message);
  };
  expect(await found('dragon')).toEqual(['NOT_ALL', 'NOT_ANY']);
  expect(await found('dragon of ice')).toEqual(['AND_ANY', 'NOT_ALL']);
  expect(await found('dragon of fire and ice')).toEqual(['AND_ANY', 'AND_ALL']);
});

test('of a group one entry activates', async () => {
  const content = (name: string, fields: Partial<WorldInfoEntry>) => entry({ content: name, group: 'den', ...fields });
  // Half of the total weight 4 is 2. The light entry reaches only 1, the heavy one 4.
  vi.spyOn(Math, 'random').mockReturnValue(0.5);
  expect(await scan([content('light', { groupWeight: 1 }), content('heavy', { groupWeight: 3 })], 'dragon')).toEqual([
    'heavy',
  ]);
  // An override beats the weight of 1000, and order 9 beats 5. A group that isn't a string counts
  // as none, so that entry stays.
  const byOrder = [
    content('low', { groupOverride: true, order: 5 }),
    content('high', { groupOverride: true, order: 9 }),
    content('heavy', { groupWeight: 1000 }),
    content('alone', { group: 5 as unknown as string }),
  ];
  expect(await scan(byOrder, 'dragon')).toEqual(['high', 'alone']);
  // Scoring drops the entry with one match before any draw, so its weight doesn't help.
  const scored = [
    content('one key', { useGroupScoring: true, groupWeight: 1000 }),
    content('two keys', { useGroupScoring: true, keys: ['dragon', 'egg'] }),
  ];
  expect(await scan(scored, 'dragon egg')).toEqual(['two keys']);
});

test('what activates is placed by position, the highest order last', async () => {
  const at = (position: WorldInfoPosition | undefined, content: string, fields = {}) =>
    entry({ position, content, ...fields });
  // "low" and "lower" have equal orders and come out reversed. "deep" has no depth and gets 4, so
  // it shares a place with "deeper".
  const service = new STWorldInfoService([
    at(WorldInfoPosition.before, 'top', { order: 9 }),
    at(WorldInfoPosition.before, 'low', { order: 1 }),
    at(WorldInfoPosition.before, 'lower', { order: 1 }),
    at(WorldInfoPosition.after, ''),
    at(WorldInfoPosition.EMBottom, 'example'),
    at(WorldInfoPosition.atDepth, 'deep'),
    at(WorldInfoPosition.atDepth, 'deeper', { depth: 4, order: -1 }),
    at(WorldInfoPosition.ANTop, 'nowhere'),
  ]);
  const result = await service.checkWorldInfo(['dragon']);
  expect(result).toMatchObject({
    worldInfoBefore: 'lower\nlow\ntop',
    worldInfoAfter: '',
    EMEntries: [{ position: 1, content: 'example' }],
    WIDepthEntries: [{ depth: 4, entries: ['deeper', 'deep'], role: 0 }],
  });
  // The entry without content and the one at ANTop count as activated although they are placed
  // nowhere.
  expect(result.allActivatedEntries.size).toBe(8);
});

test('an entry sticks for some messages, then rests', async () => {
  // Activated at 1 message, the entry sticks until there are 3. The cooldown then starts anew and
  // ends at 3 + 3 = 6.
  const service = new STWorldInfoService([entry({ sticky: 2, cooldown: 3, scanDepth: 1 })]);
  const isActive = async (count: number, newest: string) => {
    const messages = [newest, ...Array(count - 1).fill('')];
    return (await service.checkWorldInfo(messages)).allActivatedEntries.size === 1;
  };
  expect(await isActive(1, 'dragon')).toBe(true);
  expect(await isActive(2, 'and then?')).toBe(true);
  expect(await isActive(3, 'dragon')).toBe(false);
  expect(await isActive(5, 'dragon')).toBe(false);
  // The cooldown is over here, so the key alone decides.
  expect(await isActive(6, 'nothing')).toBe(false);
  expect(await isActive(6, 'dragon')).toBe(true);
  // The activation at 6 would stick until 8, but with the third argument set it has no effect at
  // 7.
  expect((await service.checkWorldInfo(Array(7).fill('quiet'), 2048, true)).allActivatedEntries.size).toBe(0);
});

test('a second entry of the same uid is left out', () => {
  const service = new STWorldInfoService([entry({ uid: 1 })]);
  service.addWorldInfoEntry(entry({ uid: 1 }));
  service.addWorldInfoEntry(entry({ uid: 2 }));
  expect(service.worldInfoEntries.map(({ uid }) => uid)).toEqual([1, 2]);
});

test('the hash is cyrb53', () => {
  // The second argument changes the hash, and a value that isn't a string gives 0.
  expect([getStringHash('a'), getStringHash('revenue'), getStringHash('revenue', 1), getStringHash(5)]).toEqual([
    7929297801672961, 8309097637345594, 8697026808958300, 0,
  ]);
});
