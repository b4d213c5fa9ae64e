/*
 * Runs a HubList against a local test hub and checks searching, paging, filtering, tags and
 * downloads. Each test publishes characters or tells the hub to fail, stay silent or answer
 * strangely, then compares the list's state, the requests the hub recorded, and the stored rows
 * and picture files. The hub and the database are shared by all tests, while the list is new for
 * each one. Before each test the hub's characters, requests, failures and strange answers are
 * cleared, but its tags, slow terms and silent paths stay as an earlier test left them.
 */
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { HubServer } from '../../../tests/support/hubServer.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { makeStartFolders } from '../startup/storageFolders.ts';

const hub = await HubServer.start();
// Static imports are evaluated before this line runs, so the modules below are imported
// dynamically, once the hub's address is known.
globalThis.veyraConfig = { VEYRA_API_URL: hub.url };
const { HubList } = await import('./HubList.ts');
const { UserSettingKey } = await import('../settings/UserSettingKey.ts');
const { UserSettingsService } = await import('../settings/UserSettingsService.ts');
const { Database } = await import('../database/Database.ts');
const { buildCharacter } = await import('../characters/buildCharacter.ts');

/**
 * Created once for the whole file, so its recorded calls must be cleared before each test.
 */
const alerts = vi.fn(async (_title: string, _message?: string) => 0);
let list: InstanceType<typeof HubList>;
const now = () => list.state.getState();
/**
 * Keeps the part after the question mark, so tests can compare the exact query and count the
 * searches.
 */
const searches = () => hub.requests.filter((request) => request.includes('/search')).map((one) => one.split('?')[1]);
/**
 * Tests compare this list before and after a download, because pictures from earlier tests may
 * still be in the folder.
 */
const pictures = async () => (await phone.files.list('/documents/user-characters')).map(({ name }) => name);

beforeAll(makeStartFolders);
beforeEach(() => {
  hub.characters = [];
  hub.requests.length = 0;
  hub.failing.clear();
  hub.strange.clear();
  list = new HubList();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts as never);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  alerts.mockClear();
});
afterEach(() => {
  // Needed here too, because a test that fails while its timers are faked never reaches its own
  // reset.
  vi.useRealTimers();
  vi.restoreAllMocks();
});
afterAll(() => hub.close());

test('several quick changes cause one search for the first page, with correct encoding', async () => {
  // Other timing functions stay real. The delay before the search is skipped by advancing the
  // clock, and real timers return before waiting for the hub's answer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  list.changeSearch({ terms: 'R' });
  list.changeSearch({ terms: 'R&B' });
  list.toggleTag('a b');
  list.toggleTag('x');
  list.toggleTag('c,d');
  // The second toggle removes "x" again, so "a b" and "c,d" remain in the order of selection.
  list.toggleTag('x');
  await vi.advanceTimersByTimeAsync(500);
  vi.useRealTimers();
  await vi.waitFor(() => expect(now().isLoading).toBe(false));
  // The comma inside the tag "c,d" becomes %2C, while the comma between the two tags stays bare.
  // The single entry proves that the changes were combined.
  expect(searches()).toEqual(['offset=0&range=30&nsfw=false&sort=new&terms=R%26B&tags=a%20b,c%2Cd']);
});

test('31 characters fill two pages; if a page fails, an error is shown and the current page stays', async () => {
  // One more than a page of 30, so the second page exists and holds one character.
  for (let id = 1; id <= 31; id++) hub.publish({ id, name: `No. ${id}` }, 'akiko');
  vi.spyOn(phone.images, 'averageColour').mockResolvedValue('#123456');
  await list.loadCharacters(0);
  expect(now()).toMatchObject({ pages: 2, page: 0, characters: { length: 30 } });
  // Colours are stored by picture address. All characters share one picture, so there is one
  // entry.
  expect(now().colours).toEqual({ [`${hub.url}/pictures/akiko.jpg`]: '#123456' });
  // Pages count from 0, so with two pages this one doesn't exist and must not cause a request. The
  // count at the end confirms it: page 0, the failed page 1 and its repetition make three
  // searches.
  list.handlePageChange(2);
  hub.failing.add('/character/v2/search');
  await list.loadCharacters(1);
  expect(alerts).toHaveBeenCalledWith('Error', 'Failed to fetch characters.');
  expect(now()).toMatchObject({ page: 0, characters: { length: 30 }, isLoading: false });
  hub.failing.clear();
  await list.loadCharacters(1);
  expect(now()).toMatchObject({ page: 1, characters: [{ name: 'No. 31' }] });
  expect(searches()).toHaveLength(3);
});

test('the answer to an older search does not replace a newer one', async () => {
  hub.publish({ id: 1, name: 'Slow Joe' }, 'kaito');
  hub.publish({ id: 2, name: 'Fast Ann' }, 'akiko');
  hub.slowTerms.set('slow', 100);
  list.state.setState({ terms: 'slow' });
  // Not awaited, so the next search starts while this one is still running.
  const slow = list.loadCharacters(0);
  list.state.setState({ terms: 'fast' });
  await list.loadCharacters(0);
  // Without waiting for the older answer, the check could pass before that answer had a chance to
  // replace the list.
  await slow;
  expect(now().characters.map(({ name }) => name)).toEqual(['Fast Ann']);
});

test('a page never has more characters than requested', async () => {
  // The answer has no total, which gives 0 pages. The null is removed before the cut to 30,
  // otherwise 29 characters would remain.
  hub.strange.set('/character/v2/search', { characters: [null, ...Array(5000).fill({ id: 1, name: 'Kip' })] });
  await list.loadCharacters(0);
  expect(now()).toMatchObject({ pages: 0, isLoading: false });
  expect(now().characters).toHaveLength(30);
});

test('adult characters and tags are filtered, even if the hub sends them', async () => {
  hub.publish({ id: 1, name: 'Vera', tags: 'Tango, #NSFW' }, 'akiko');
  hub.publish({ id: 2, name: 'Tom', tags: 'tango' }, 'kaito');
  hub.tags = ['tango', 'nsfw ', '18+'];
  const found = async () => {
    await list.loadCharacters(0);
    return now().characters.map(({ name }) => name);
  };
  // The list's own switch is not enough: Vera appears when the stored setting is on as well, and
  // disappears when either is off.
  list.state.setState({ nsfw: true });
  expect(await found()).toEqual(['Tom']);
  await list.fetchTags();
  expect(now().allTags).toEqual(['tango']);
  await UserSettingsService.saveSetting(UserSettingKey.SHOW_NSFW, true);
  expect(await found()).toEqual(['Vera', 'Tom']);
  list.state.setState({ nsfw: false });
  expect(await found()).toEqual(['Tom']);
  // The setting is stored outside the list, so it would otherwise still apply in later tests.
  await UserSettingsService.saveSetting(UserSettingKey.SHOW_NSFW, false);
});

test('tags are loaded once, in alphabetical order', async () => {
  // The empty tag must disappear. Sorting by character codes would put "Zebra" before "apple",
  // because capitals come first there.
  hub.tags = ['Zebra', '', 'apple'];
  // Two calls at the same time and a third one afterwards must share a single request.
  await Promise.all([list.fetchTags(), list.fetchTags()]);
  await list.fetchTags();
  expect(now().allTags).toEqual(['apple', 'Zebra']);
  expect(hub.requests).toHaveLength(1);
});

test('a downloaded character is stored with its three pictures', async () => {
  hub.publish({ id: 7, name: 'Zoë', greeting: null, tags: 'x, y', scenario: null }, 'max');
  const [published] = hub.characters;
  // Gives the addresses an encoded space, a plain space and a query with a slash. The stored file
  // name must end in "ma%20x.jpg", so the slash in the query must not count as a folder separator.
  Object.assign(published ?? {}, {
    imageUrl: `${hub.url}/pictures/ma%20x.jpg?key=a/b`,
    imageBgUrl: `${hub.url}/pictures/max _bg.jpg`,
  });
  await list.loadCharacters(0);
  const [found] = now().characters;
  const id = found && (await list.downloadCharacter(found));
  const row = await (await Database.getInstance()).CHARACTERS.findUserCharacterById(id ?? 0);
  expect(row).toMatchObject({ personalityHubId: 7, enableToolkit: 0, chatAnimatedBackgroundImage: null });
  expect(row?.image).toMatch(/^user-characters\/[0-9a-f-]{36}ma%20x\.jpg$/);
  const { data } = JSON.parse(row?.tavernCharacterCard ?? '');
  // Null texts become empty strings, and tags are split at the comma without trimming, which
  // leaves the space in " y".
  expect(data).toMatchObject({ name: 'Zoë', first_mes: '', scenario: '', tags: ['x', ' y'], alternate_greetings: [] });
  expect(data).not.toHaveProperty('source');
  const character = row && buildCharacter(row, []);
  for (const picture of [character?.imageName, character?.backgroundImageName, character?.chatBackgroundImage]) {
    expect((await phone.files.readBytes(picture ?? '')).length).toBeGreaterThan(1000);
  }
  // The count may reach the hub after the download has returned, so the test waits for it.
  await vi.waitFor(() => expect(hub.requests).toContain('POST /character/7/download-count'));
});

test('a published picture is no way to a device at home', async () => {
  const asked = vi.fn((_request, response) => response.end('off'));
  const { url, port } = await localServer(asked);
  // The first address is already emptied when the list is read. The second uses https and stays in
  // the list, so it must be refused at the download.
  for (const imageUrl of [`${url}/lamp?off`, `https://127.0.0.1:${port}/lamp?off`]) {
    hub.characters = [];
    hub.publish({ id: 10, name: 'Kip', imageUrl }, 'kip');
    await list.loadCharacters(0);
    const [found] = now().characters;
    expect(found?.imageUrl).toBe(imageUrl.startsWith('https') ? imageUrl : '');
    if (!found?.imageUrl) continue;
    await list.downloadCharacter(found);
    expect(now().download?.error).toContain('home network');
    list.closeDownload();
  }
  // An error message alone would not prove that the device was left alone, so the requests that
  // reached it are checked.
  expect(asked).not.toHaveBeenCalled();
});

test('an error page instead of a picture is rejected, and no files are left', async () => {
  const before = await pictures();
  hub.publish({ id: 8, name: 'Kip' }, 'kip');
  await list.loadCharacters(0);
  const [found] = now().characters;
  if (!found) throw new Error('Nobody was found');
  // The third picture fails, when two have already been stored, so there is something to clean up.
  hub.failing.add('/pictures/kip_chatbg.jpg');
  list.select(found);
  expect(await list.downloadCharacter(found)).toBeNull();
  expect(now()).toMatchObject({ selected: null, download: { step: 3, error: expect.stringContaining('404') } });
  await vi.waitFor(async () => expect(await pictures()).toEqual(before));
  list.closeDownload();
  hub.failing.clear();
  // A login page has status 200.
  vi.spyOn(phone.images, 'isPicture').mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  // The first picture is accepted and the second is not, although the hub answers both normally.
  expect(await list.downloadCharacter(found)).toBeNull();
  await vi.waitFor(async () => expect(await pictures()).toEqual(before));
  list.closeDownload();
  // The one-time answers are used up, so the real check runs again and the same character can be
  // downloaded after two failures.
  expect(await list.downloadCharacter(found)).toBeGreaterThan(0);
  expect(now().download).toBeNull();
});

test('the download of a picture can be cancelled', async () => {
  const before = await pictures();
  hub.publish({ id: 9, name: 'Kip' }, 'kip');
  await list.loadCharacters(0);
  const [found] = now().characters;
  if (!found) throw new Error('Nobody was found');
  hub.silent.add('/pictures/kip_bg.jpg');
  const download = list.downloadCharacter(found);
  // Waits for the second picture, which the hub never delivers, so that the first is already
  // stored when the user cancels.
  await vi.waitFor(() => expect(now().download?.step).toBe(2));
  list.closeDownload();
  // Cancelling resolves with null like a failure, but leaves no error in the state.
  expect(await download).toBeNull();
  expect(now().download).toBeNull();
  await vi.waitFor(async () => expect(await pictures()).toEqual(before));
});
