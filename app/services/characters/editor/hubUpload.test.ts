/*
 * Uploads characters to a small local server that plays the hub and records each request. The
 * address has to be in `veyraConfig` before the editor's modules are loaded, so these are imported
 * dynamically after the server is listening. The tests steer the answers through `refusal`,
 * `isSilent` and `newId`, and share one stored character. They depend on their order: the second
 * stores the hub's id with that character, and the third copies it.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';

const received: { url?: string; body: string; sent: Buffer }[] = [];
let refusal: string | undefined;
let isSilent = false;
let newId = 77;
const server = createServer(async (request, response) => {
  const sent = await buffer(request);
  received.push({ url: request.url, body: sent.toString(), sent });
  // The request is recorded but never answered, so the upload hangs until it is cancelled.
  if (isSilent) return;
  // Pictures are accepted even when `refusal` is set, so a refusal comes only at the character
  // itself. The number is the count of requests so far: after `received` is emptied, the first
  // picture is `picture-1`.
  if (request.url === '/character/image') return response.end(JSON.stringify({ url: `picture-${received.length}` }));
  response.statusCode = refusal ? 403 : 200;
  response.end(refusal ?? JSON.stringify({ id: newId }));
});
// Port 0 lets the system choose a free one, so the address can be read only once the server is
// listening.
await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
globalThis.veyraConfig = { VEYRA_API_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}` };
const { CharacterEditor } = await import('./CharacterEditor.ts');
const { Database } = await import('../../database/Database.ts');
const { makeStartFolders } = await import('../../startup/storageFolders.ts');
afterAll(() => server.close());

const open = async (characterId: number) => {
  const editor = new CharacterEditor({ characterId, onSaved: () => {}, onImported: () => {} });
  await editor.open();
  return editor;
};

const PICTURE = { uri: 'file:///caches/face.png' };
let id = 0;

beforeAll(async () => {
  await makeStartFolders();
  vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  await phone.files.copyAsset('characters/kip.jpg', '/caches/kip.jpg');
  await phone.VeyraNativeUtils.convertJPG2PNG('/caches/kip.jpg', '/caches/face.png');
  // Puts an author into the metadata of the picture, to check later that it isn't uploaded.
  await phone.VeyraNativeUtils.modifyPngTextChunk('/caches/face.png', '/caches/face.png', 'Author', 'Mary Owner');
  const editor = await open(0);
  editor.validateCharacterName('Zoë Bell');
  editor.validateCharacterDesc('Keeps the lighthouse');
  editor.core.change({ image: PICTURE, backgroundImage: PICTURE, chatBackgroundImage: PICTURE, tags: 'Sea, Tea' });
  await editor.onSaveChar();
  id = (await (await Database.getInstance()).CHARACTERS.getAllUserCharacters())[0]?.id ?? 0;
});

// Each step mends the previous problem and so uncovers the next one, which fixes the order of the
// checks.
test('the form shows the first missing value, and sends nothing', async () => {
  const { core, hub } = await open(id);
  const problem = async () => {
    await hub.shareCharacter();
    return core.state.getState().shareError;
  };
  const { image } = core.state.getState();
  core.change({ image: null });
  expect(await problem()).toBe('You must select a character profile image before you can share them.');
  core.change({ image: PICTURE });
  expect(await problem()).toBe('Save the character first.');
  // The stored picture is back, so nothing is left to save. The creator entered below isn't saved
  // either, but doesn't bring that message back.
  core.change({ image });
  expect(await problem()).toBe('You must enter a creator name.');
  // Eleven characters are too many, yet the missing password is reported first. With ten, further
  // down, the check moves on to the source, which has 21.
  core.change({ creator: '12345678901' });
  expect(await problem()).toBe('You must enter an edit password.');
  core.state.setState({ editPassword: 'secret' });
  expect(await problem()).toBe('Your creator name must be less than 10 characters.');
  core.change({ creator: '1234567890', source: 'x'.repeat(21) });
  expect(await problem()).toBe('Your source name must be less than 20 characters.');
  expect(received).toEqual([]);
});

test('a rejected upload shows the reason; after a successful one, the id from the hub is stored', async () => {
  const editor = await open(id);
  editor.core.change({ creator: 'me' });
  editor.state.setState({ editPassword: 'secret', showShareDialog: true });
  refusal = 'Wrong password';
  await editor.hub.shareCharacter();
  expect(editor.state.getState()).toMatchObject({
    shareError: 'Error uploading character! Wrong password',
    showUploadProgress: false,
    showShareDialog: true,
  });
  refusal = undefined;
  // Also restarts the numbering of the pictures at 1.
  received.length = 0;
  // The page is closed at "Success".
  vi.mocked(phone.alerts.show).mockReturnValueOnce(new Promise(() => {}));
  await editor.hub.shareCharacter();
  expect(received.map(({ url }) => url)).toEqual([...Array(3).fill('/character/image'), '/character']);
  // The image data is sent, the author in the metadata is not.
  expect(['IDAT', 'Mary Owner'].map((part) => received[0]?.sent.includes(part))).toEqual([true, false]);
  expect(await phone.files.list('/caches/resized')).toEqual([]);
  expect(JSON.parse(received[3]?.body ?? '')).toEqual({
    name: 'Zoë Bell',
    description: 'Keeps the lighthouse',
    personality: '',
    greeting: '',
    imageUrl: 'picture-1',
    imageBgUrl: 'picture-2',
    imageChatBgUrl: 'picture-3',
    creator: 'me',
    editPassword: 'secret',
    tags: 'sea,tea',
  });
  // A newly opened editor knows the id only from the database. With it, the upload goes to the
  // existing entry.
  const again = await open(id);
  again.core.change({ creator: 'me' });
  again.state.setState({ editPassword: 'secret' });
  await again.hub.shareCharacter();
  expect(received.at(-1)?.url).toBe('/character?id=77');
});

test('a copy from before, which has the id of its original, is uploaded as a new character', async () => {
  const { CHARACTERS } = await Database.getInstance();
  const original = await CHARACTERS.findUserCharacterById(id);
  if (!original) throw new Error('It was not stored');
  // The spread row carries over the hub's id, 77, which belongs to the original. The first upload
  // must ignore it, or it would replace the original on the hub. The second uses 78, the copy's
  // own id.
  const copy = await open(await CHARACTERS.insertOrUpdateUserCharacterV2({ ...original, id: 0 }));
  copy.core.change({ creator: 'me' });
  copy.state.setState({ editPassword: 'secret' });
  newId = 78;
  for (const url of ['/character', '/character?id=78']) {
    await copy.hub.shareCharacter();
    expect(received.at(-1)?.url).toBe(url);
  }
});

test("an upload can be cancelled without an error if the hub doesn't answer", async () => {
  const { core, hub } = await open(id);
  core.change({ creator: 'me' });
  core.state.setState({ editPassword: 'secret', showShareDialog: true });
  received.length = 0;
  isSilent = true;
  const sharing = hub.shareCharacter();
  // Cancels only when the first request has reached the server, so that an upload is really under
  // way.
  await vi.waitFor(() => expect(received).toHaveLength(1));
  hub.cancel();
  await sharing;
  expect(core.state.getState()).toMatchObject({ shareError: null, showUploadProgress: false, showShareDialog: true });
  isSilent = false;
});
