/*
 * Tests the way of character cards through pictures: a card is written into a PNG, read back and
 * parsed, or imported from several pictures into database rows. Alerts are replaced by a mock,
 * whose answer decides whether an import continues. Test pictures come from built-in assets, with
 * cards added as Base64 text chunks. The tests share folders and database, so their order matters
 * where stored rows are compared.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { PickedFile } from '../../../../phone/ports/documents.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { findPNGtEXtChunkData, modifyOrInsertPNGtEXtChunk } from '../../../../phone/ports/png.ts';
import { Database } from '../../database/Database.ts';
import { makeStartFolders } from '../../startup/storageFolders.ts';
import { uint8ArrayToBase64 } from '../../utils/bytes.ts';
import { createCharacterCard, parseTavernCard } from '../characterCards.ts';
import { writeTavernPNG } from './exportTavernPNG.ts';
import { importTavernPNGs } from './importTavernPNGs.ts';
import { readTavernPNG } from './readTavernPNG.ts';

/**
 * The mock's answer to a question. The last test answers 0 instead, which cancels.
 */
const CONTINUE = 1;
const show = vi.fn(async (_title: string, _message?: string) => CONTINUE);

beforeAll(makeStartFolders);
beforeEach(() => {
  // Forgets the recorded calls but keeps the answer, so `lastCall` belongs to the current test.
  show.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(show as never);
});

/** A built-in picture as PNG, with these text chunks. */
async function picture(name: string, texts: Record<string, string> = {}): Promise<PickedFile> {
  await phone.files.copyAsset('characters/kip.jpg', '/caches/kip.jpg');
  const path = `/caches/${name}`;
  await phone.VeyraNativeUtils.convertJPG2PNG('/caches/kip.jpg', path);
  let png = await phone.files.readBytes(path);
  for (const [keyword, text] of Object.entries(texts)) {
    // UTF-8 bytes as Base64, the form that `readTavernPNG` decodes. Each round continues with the
    // previous result, so the chunks add up.
    png = modifyOrInsertPNGtEXtChunk(png, keyword, uint8ArrayToBase64(new TextEncoder().encode(text)));
  }
  await phone.files.writeBytes(path, png);
  return { name, uri: `file://${path}`, size: png.length };
}

test('an exported card can be read from its picture without changes, whatever else the file contains', async () => {
  const texts = {
    name: 'Zoë Bell',
    description: '{{char}} zählt Wörter 数える 🦊',
    personality: 'P',
    scenario: 'S',
    creator: 'C',
  };
  const card = createCharacterCard(texts, { greetings: ['Hi', 'Hello'], tags: ['Sea', 'ELF'], source: 'A book' });
  // The source picture already has two cards and an author, none of which may survive the export.
  const old = { chara: '{"name":"Old"}', ccv3: '{"data":{"name":"Old"}}', Author: 'Mary Owner' };
  const { uri } = await picture('old.png', old);
  const path = await writeTavernPNG(card, uri);
  // Both `ë` and the space are outside the permitted characters, and each becomes one `_`.
  expect(path).toBe('/temporary/tavern_character_Zo__Bell.png');
  const exported = (await readTavernPNG(path)) ?? '';
  // Export moves `Hi` to `first_mes`, and parsing puts it back before `Hello`. The version '1.0'
  // counts as empty, so `unused` stays undefined.
  expect(parseTavernCard(exported)).toEqual(card);
  // Other programs greet with this one.
  expect(JSON.parse(exported).data).toMatchObject({ first_mes: 'Hi', alternate_greetings: ['Hello'] });
  const written = await phone.files.readBytes(path);
  // Other programs would prefer the older card.
  expect(findPNGtEXtChunkData(written, 'ccv3')).toBeNull();
  expect(findPNGtEXtChunkData(written, 'Author')).toBeNull();
  // The card's name is the same, and so is the path. The first export had to be read before this
  // one replaces it.
  const jpeg = await writeTavernPNG(card, 'file:///caches/kip.jpg');
  expect(parseTavernCard((await readTavernPNG(jpeg)) ?? '').data.name).toBe('Zoë Bell');
});

test('the type of a picture is determined by its content, not by its name', async () => {
  // With no greetings and no unused fields, the exported JSON has the same content as the stored
  // form, so the test can compare it without `parseTavernCard`.
  const card = parseTavernCard('{"name":"A"}');
  const { uri } = await picture('IMG_0001.PNG');
  await phone.files.copy(uri, '/caches/no ending');
  await phone.files.copyAsset('characters/davuz.webp', '/caches/davuz.webp');
  await phone.files.copyAsset('characters/kip.jpg', '/caches/IMG_0001.JPG');
  for (const name of ['IMG_0001.PNG', 'no ending', 'davuz.webp', 'IMG_0001.JPG'])
    expect(JSON.parse((await readTavernPNG(await writeTavernPNG(card, `file:///caches/${name}`))) ?? '')).toEqual(card);
});

test.each([
  [null, 'You must select a character profile image to export'],
  ['file:///caches/words.png', 'This file is not a picture'],
])('no card is written for the picture %s', async (uri, message) => {
  // The ending says PNG but the content is text, so the conversion fails and its error is replaced
  // by the general message. The null case fails before any conversion.
  await phone.files.writeText('/caches/words.png', 'no picture');
  await expect(writeTavernPNG(parseTavernCard('{"name":"A"}'), uri)).rejects.toThrow(message);
});

test('of three pictures two become characters, and the third one is reported', async () => {
  const lorebook = { entries: [{ keys: ['sea'], content: 'Salt' }] };
  const second = { spec: 'chara_card_v2', data: { name: 'Two', first_mes: 'First', alternate_greetings: ['Second'] } };
  const third = {
    spec: 'chara_card_v3',
    data: {
      name: 'Three',
      tags: ['NSFW', 'tavern'],
      character_book: lorebook,
      mes_example: '<START> Ahoy',
      extensions: {},
    },
  };
  const files = [
    await picture('two.png', { chara: JSON.stringify(second) }),
    await picture('none.png'),
    await picture('three.png', { ccv3: '{}', chara: JSON.stringify(third) }),
  ];
  const progress: (string | null)[] = [];
  expect(await importTavernPNGs(files, { onProgress: (text) => progress.push(text), referenceDocIds: '4' })).toBe(true);
  // Progress is reported before each file, so the counts are 0, 1 and 2, followed by null. The
  // failure of the second file doesn't stop the third.
  expect(progress).toEqual(
    [0, 1, 2].map((done) => `Importing multiple TavernPNGs... ${done} of 3`).concat(null as never),
  );
  expect(show.mock.lastCall).toEqual([
    'Error',
    "Some files failed to import: \n\nnone.png: Unable to find Tavern metadata from this PNG. Make sure it's in Tavern Character V2 format.",
  ]);
  // Exactly two rows are expected below, so no earlier test may store a character.
  const rows = await (await Database.getInstance()).CHARACTERS.getAllUserCharacters();
  const cards = rows.map(({ tavernCharacterCard }) => JSON.parse(tavernCharacterCard ?? '').data);
  // The import tags are added at the end and duplicates are dropped in favour of the first: `NSFW,
  // tavern, imported, tavern` becomes `NSFW, tavern, imported`, then lower case. For the first
  // card, `first_mes` has moved to the front of the greetings.
  expect(cards).toMatchObject([
    { name: 'Two', description: '', alternate_greetings: ['First', 'Second'], tags: ['imported', 'tavern'] },
    { name: 'Three', alternate_greetings: [], tags: ['nsfw', 'tavern', 'imported'] },
  ]);
  // The app ignores lorebooks, but keeps them for other programs.
  expect(cards[1]).toMatchObject({ unused: { character_book: lorebook }, mes_example: '' });
  const written = await writeTavernPNG(parseTavernCard(rows[1]?.tavernCharacterCard ?? ''), files[2]?.uri);
  const again = JSON.parse((await readTavernPNG(written)) ?? '').data;
  // Export spreads the kept fields last, so the kept `mes_example` replaces the empty one in the
  // stored card.
  expect(again).toMatchObject({ name: 'Three', character_book: lorebook, mes_example: '<START> Ahoy' });
  expect(again).not.toHaveProperty('unused');
  expect(rows[0]).toMatchObject({ referenceDocIds: '4', chatBackgroundImage: expect.stringContaining('.png') });
});

test('a card without a usable name gets that of its file', async () => {
  // `Al` is kept. The blank name and `USER `, even when trimmed, give way to the file names
  // without their last ending. For the fourth, `user` is unusable both as name and as file name,
  // so the full `user.png` remains.
  const names = ['Al', ' ', 'USER ', 'user'];
  const cards = names.map((name) => JSON.stringify({ name, description: 'Imported by the dozen' }));
  const files = ['short.png', 'Captain Ahab.png', 'Ish.mael.png', 'user.png'];
  const pictures = await Promise.all(files.map((name, at) => picture(name, { chara: cards[at] ?? '' })));
  await importTavernPNGs(pictures, { onProgress: () => {} });
  const rows = await (await Database.getInstance()).CHARACTERS.getAllUserCharacters();
  const stored = rows.map(({ tavernCharacterCard }) => JSON.parse(tavernCharacterCard ?? '').data.name);
  // Only the last four rows are compared, since those of the previous import may still be there.
  // Files are imported one after another, so the rows follow their order.
  expect(stored.slice(-names.length)).toEqual(['Al', 'Captain Ahab', 'Ish.mael', 'user.png']);
});

test('nothing is imported if the user cancels', async () => {
  // Applies to the next question only; later ones get `CONTINUE` again.
  show.mockResolvedValueOnce(0);
  const onProgress = vi.fn();
  expect(await importTavernPNGs([await picture('a.png'), await picture('b.png')], { onProgress })).toBe(false);
  expect(onProgress).not.toHaveBeenCalled();
});
