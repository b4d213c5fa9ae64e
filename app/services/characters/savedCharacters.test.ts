import { utimes } from 'node:fs/promises';
import { beforeAll, expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { findPNGtEXtChunkData, modifyOrInsertPNGtEXtChunk, readPNGUInt32 } from '../../../phone/ports/png.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { Database } from '../database/Database.ts';
import { UserService } from '../settings/UserService.ts';
import { uint8ArrayToBase64, uint8ArrayToString } from '../utils/bytes.ts';
import { buildCharacter } from './buildCharacter.ts';
import { parseTavernCard } from './characterCards.ts';
import { duplicateCharacter } from './list/duplicateCharacter.ts';
import { type CharacterToSave, DEFAULT_CHARACTER_OPTIONS, saveCharacter } from './savedCharacters.ts';
import { deleteOrphanedPictures } from './unusedPictures.ts';

const FOLDER = '/documents/user-characters';
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);

const ada: CharacterToSave = {
  ...DEFAULT_CHARACTER_OPTIONS,
  name: 'Ada',
  description: 'Counts “everything”. 数える',
  personality: 'Exact',
  scenario: '',
  image: { uri: 'file:///caches/picked.v1/photo.png' },
  backgroundImage: null,
  chatBackgroundImage: 'rive-rain',
  creator: 'me',
  greetings: ['Hello', 'Hi'],
  tags: ['maths'],
  source: '',
  voice: null,
  enableToolkit: false,
  temp: 0.7,
};

beforeAll(async () => {
  await phone.files.makeFolder(FOLDER);
  await phone.files.makeFolder('/caches/picked.v1');
  await phone.files.writeBytes('/caches/picked.v1/photo.png', PICTURE);
  await phone.files.writeBytes('/caches/picked.v1/photo.jpg', PICTURE);
});

const files = async () => (await phone.files.list(FOLDER)).map((file) => file.name);

test('a saved character keeps its pictures when it is saved again', async () => {
  const { CHARACTERS } = await Database.getInstance();
  const id = await saveCharacter(ada);
  const stored = await CHARACTERS.findUserCharacterById(id);
  expect(stored?.image).toMatch(/^user-characters\/[0-9a-f-]{36}-characterImg\.png$/);
  expect(stored).toMatchObject({ chatBackgroundImage: 'rive-rain', temp: 0.7, enableToolkit: 0 });
  await saveCharacter({ ...ada, id, name: 'Ada L.', image: { uri: `file:///documents/${stored?.image}` } });
  expect((await CHARACTERS.findUserCharacterById(id))?.image).toBe(stored?.image);
  expect(await files()).toHaveLength(1);
});

test('an expression is replaced by its exact label, and removed with all its substitutes', async () => {
  const picked = (type: string) => ({ uri: `file:///caches/picked.v1/photo.${type}` });
  const id = await saveCharacter({
    ...ada,
    image: null,
    expressions: { joy: picked('png'), 'joy-1': picked('png'), '': null },
  });
  const own = async () => (await files()).filter((name) => name.startsWith(`custom-${id}-`));
  expect(await own()).toEqual([`custom-${id}-joy-1.png`, `custom-${id}-joy.png`]);
  await saveCharacter({ ...ada, id, image: null, expressions: { joy: picked('jpg') } });
  expect(await own()).toEqual([`custom-${id}-joy-1.png`, `custom-${id}-joy.jpg`]);
  await saveCharacter({ ...ada, id, image: null, expressions: { joy: null } });
  expect(await own()).toEqual([]);
});

test('a card written into a PNG is read back equal', async () => {
  const id = await saveCharacter({ ...ada, image: null });
  const card = (await (await Database.getInstance()).CHARACTERS.findUserCharacterById(id))?.tavernCharacterCard ?? '';
  const text = uint8ArrayToBase64(new TextEncoder().encode(card));
  const png = modifyOrInsertPNGtEXtChunk(PICTURE, 'chara', text);
  const read = Buffer.from(findPNGtEXtChunkData(png, 'chara') ?? '', 'base64');
  expect(parseTavernCard(uint8ArrayToString(read))).toEqual(JSON.parse(card));
  expect(JSON.parse(card).data).toMatchObject({ name: 'Ada', first_mes: '', alternate_greetings: ['Hello', 'Hi'] });
});

test('imported cards give the correct text or a clear error', () => {
  const withOther = modifyOrInsertPNGtEXtChunk(PICTURE, 'character', 'not this');
  expect(findPNGtEXtChunkData(withOther, 'chara')).toBeNull();
  const one = modifyOrInsertPNGtEXtChunk(withOther, 'chara', 'first');
  // Some programs write a second "chara" chunk.
  const start = Buffer.from(one).indexOf('tEXtchara\0') - 4;
  const chunk = one.slice(start, start + 12 + new DataView(one.buffer).getUint32(start));
  const two = Buffer.concat([one.slice(0, start), chunk, Buffer.from(one.slice(start)).fill('second', 14, 19)]);
  expect(findPNGtEXtChunkData(two, 'chara')).toBe('first');
  const changed = modifyOrInsertPNGtEXtChunk(two, 'chara', 'new');
  expect(findPNGtEXtChunkData(changed, 'chara')).toBe('new');
  expect(Buffer.from(changed).toString('latin1').split('tEXtchara\0')).toHaveLength(2);
  expect(findPNGtEXtChunkData(Buffer.concat([PICTURE, Buffer.from('\n')]), 'chara')).toBeNull();

  expect(() => findPNGtEXtChunkData(one.slice(0, start + 16), 'chara')).toThrow('cut short');
  expect(() => modifyOrInsertPNGtEXtChunk(PICTURE.subarray(0, 33), 'chara', '')).toThrow('IEND chunk not found');
  expect(readPNGUInt32('\0\0\x01\x02', 0)).toBe(258);
  expect(() => readPNGUInt32('abcd', 1)).toThrow('Index out of bounds');
});

test.each(['null', '"text"', '{"data":1}', '{}', '[]', '{"data":{"tags":["a"]}}'])('%s is no card', (json) => {
  expect(() => parseTavernCard(json)).toThrow('not a character card');
});

test('the fields of a version 1 card are read from the top level', () => {
  const { data } = parseTavernCard(JSON.stringify({ name: 'Bo', first_mes: 'Hey', mes_example: 'kept', tags: 'a, b' }));
  expect(data).toMatchObject({ name: 'Bo', alternate_greetings: ['Hey'], tags: [], source: '', mes_example: '' });
  expect(data.unused).toEqual({ mes_example: 'kept' });
});

test('the list of sources in a version 3 card becomes one text', () => {
  const source = ['https://example.org/bo', 'id-7'];
  const { data } = parseTavernCard(JSON.stringify({ spec: 'chara_card_v3', data: { name: 'Bo', source } }));
  expect(data.source).toBe('https://example.org/bo, id-7');
});

test('replaced pictures are deleted at once unless they are still used; old unused files are deleted at the next start', async () => {
  const { CHARACTERS } = await Database.getInstance();
  const id = await saveCharacter({ ...ada, backgroundImage: { uri: 'file:///caches/picked.v1/photo.jpg' } });
  const stored = await CHARACTERS.findUserCharacterById(id);
  if (!stored) throw new Error('Nothing is stored');
  const other = await CHARACTERS.insertOrUpdateUserCharacterV2({ ...stored, id: 0, image: null });
  const before = await files();
  const picked = { uri: 'file:///caches/picked.v1/photo.jpg' };
  await saveCharacter({ ...ada, id, image: picked, backgroundImage: picked });
  const nameOf = (path: string | null) => path?.replace('user-characters/', '') ?? '';
  const after = await files();
  expect(before.filter((name) => !after.includes(name))).toEqual([nameOf(stored.image)]);
  await CHARACTERS.deleteUserCharacterById(other);

  const real = (name: string) => device.context.appPaths.real(`${FOLDER}/${name}`);
  const left = '@sc_0b0e8d5a-1111-4222-8333-444455556666-sceneImg.png';
  const fresh = '0b0e8d5a-1111-4222-8333-444455556666-rose.riv';
  for (const name of [left, fresh, 'custom-99-joy.png']) await phone.files.writeBytes(`${FOLDER}/${name}`, PICTURE);
  for (const name of [...(await files())]) if (name !== fresh) await utimes(await real(name), 1, 1);
  await deleteOrphanedPictures();
  const kept = await files();
  expect(after.filter((name) => !kept.includes(name))).toEqual([nameOf(stored.backgroundImage)]);
  expect([kept.includes(left), kept.includes(fresh), kept.includes('custom-99-joy.png')]).toEqual([false, true, true]);
});

test('a picture for three places is stored once, also in a copy, and stays until the last of them is replaced', async () => {
  const { CHARACTERS } = await Database.getInstance();
  const others = new Set(await files());
  const own = async () => (await files()).filter((name) => !others.has(name)).map((name) => `user-characters/${name}`);
  const read = async (id: number) => {
    const row = await CHARACTERS.findUserCharacterById(id);
    if (!row) throw new Error('Nothing is stored');
    return row;
  };
  const picture = ada.image;
  const id = await saveCharacter({ ...ada, backgroundImage: picture, chatBackgroundImage: { ...(picture as object) } });
  const first = await read(id);
  expect([first.image, first.backgroundImage, first.chatBackgroundImage]).toEqual(Array(3).fill((await own())[0]));
  const copyId = await duplicateCharacter(buildCharacter(first, []));
  const copy = await read(copyId);
  expect((await own()).sort()).toEqual([first.image, copy.image].sort());

  const kept = { uri: `file:///documents/${first.image}` };
  await saveCharacter({ ...ada, id, backgroundImage: kept, chatBackgroundImage: kept });
  const second = await read(id);
  expect((await own()).sort()).toEqual([second.image, first.image, copy.image].sort());
  await saveCharacter({ ...ada, id, image: null, backgroundImage: null, chatBackgroundImage: kept });
  expect((await own()).sort()).toEqual([first.image, copy.image].sort());
  await UserService.deleteCharacter(id);
  expect(await own()).toEqual([copy.image]);
  await UserService.deleteCharacter(copyId);
  expect(await own()).toEqual([]);
});
