/*
 * Takes Live2D models from packed archives to stored files, and checks how they are listed,
 * adjusted, replaced and deleted. Some tests call the service directly; those of the screen first
 * import models through the service and then load the list. One shared mock answers the alerts.
 * The model folder is emptied before each test, so that no list contains models of an earlier one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { rawArchive } from '../../../tests/support/rawArchive.ts';
import { LIVE2D_APP_DATA_PATH } from '../../config/folders.ts';
import { expressionFor } from './Live2DModel.ts';
import { Live2DModels, labelSummary } from './Live2DModels.ts';
import { Live2DService } from './Live2DService.ts';

/**
 * Presses button 1 by default, which agrees to the questions in these tests. A test that wants to
 * decline queues a 0 for the next alert.
 */
const alerts = vi.fn(async (_title: string, _message?: string) => 1);

beforeEach(async () => {
  alerts.mockClear();
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts);
  await phone.files.delete(LIVE2D_APP_DATA_PATH);
  await phone.files.makeFolder(LIVE2D_APP_DATA_PATH);
});

/**
 * The expression refers to a file that the archives here don't contain. Imports succeed
 * nevertheless, and the stored list comes from the expression files that are found.
 */
const SETTINGS = { Version: 3, FileReferences: { Moc: 'mao.moc3', Expressions: [{ Name: 'f01', File: 'old' }] } };
const ARCHIVE = '/temporary/model.zip';

/**
 * Zips the given files together with a default "mao.moc3", which a caller can override because
 * `files` is spread after it. Contents are written as JSON, even plain strings, so that
 * `readStored` can parse each of them.
 */
async function pack(files: Record<string, unknown>): Promise<string> {
  const folder = '/temporary/packed';
  // Without this, files of the previous archive would be packed again.
  await phone.files.delete(folder);
  for (const [name, content] of Object.entries({ 'mao.moc3': 'moc', ...files })) {
    // Cuts off the last part of the path: "/temporary/packed/a folder/mao/mao.moc3" becomes
    // "/temporary/packed/a folder/mao".
    await phone.files.makeFolder(`${folder}/${name}`.replace(/\/[^/]*$/, ''));
    await phone.files.writeText(`${folder}/${name}`, JSON.stringify(content));
  }
  return phone.zip.zip(folder, ARCHIVE);
}

const readStored = async (file: string) => JSON.parse(await phone.files.readText(`${LIVE2D_APP_DATA_PATH}/${file}`));

test('the first model of an archive is imported, and its expressions are named after their files', async () => {
  // The companions that begin with "._" have matching endings but aren't JSON settings or
  // expressions, so they must be passed over, even the one that comes first.
  // "later/other.model3.json" must lose to the model before it.
  const archive = await pack({
    '__MACOSX/._mao.model3.json': 'a companion',
    'a folder/mao/mao.model3.json': SETTINGS,
    'a folder/mao/mao.moc3': 'moc',
    'a folder/mao/expressions/smile.exp3.json': {},
    'a folder/mao/._smile.exp3.json': 'a companion',
    'later/other.model3.json': SETTINGS,
  });
  await Live2DService.importLive2DModelFromZip(`file://${archive}`);
  expect(await Live2DService.getLive2DModels()).toEqual([
    {
      name: 'mao',
      folderPath: `${LIVE2D_APP_DATA_PATH}/mao`,
      expressions: [{ name: 'smile', file: '/expressions/smile.exp3.json' }],
      x: 0,
      y: 0,
      scale: 1,
      sentimentsMap: {},
    },
  ]);
  expect((await readStored('mao/mao.model3.json')).FileReferences.Moc).toBe('mao.moc3');
  expect(await phone.files.exists('/temporary/live2d')).toBe(false);
});

// The settings hold the name in readable letters, while the archive holds it as the given bytes.
// In the last case the byte 0x5c is half of a letter but also the code of "\", so it must not be
// taken for a separator of folders.
test.each([
  ['in UTF-8 without saying so', 'Zoé', Buffer.from('Zoé')],
  ['in UTF-8, with accents apart', 'Zoé', Buffer.from('Zoé'.normalize('NFD'))],
  ['as on an old Western computer', 'Zoé', Buffer.from([0x5a, 0x6f, 0x82])],
  ['as on a Japanese computer, one with a "\\"', 'ソラ', Buffer.from([0x83, 0x5c, 0x83, 0x89])],
])('names are read that were written %s', async (_, name, written) => {
  // In latin1 each byte becomes one character with the same code, so the string carries the bytes
  // unchanged.
  const file = written.toString('latin1');
  const settings = JSON.stringify({
    FileReferences: { Moc: `${name}.moc3`, Motions: { Idle: [{ File: `m/${name}` }] } },
  });
  const archive = await rawArchive({
    'mao.model3.json': settings,
    [`${file}.moc3`]: 'moc',
    [`m/${file}`]: 'motion',
    [`${file}.exp3.json`]: '{}',
  });
  await Live2DService.importLive2DModelFromZip(archive);
  const [model] = await Live2DService.getLive2DModels();
  // Accents may be stored apart from their letters, so the name is composed before it is compared.
  expect(model?.expressions.map((expression) => expression.name.normalize())).toEqual([name]);
  const { Moc } = (await readStored('mao/mao.model3.json')).FileReferences;
  // Whatever form the name was stored in, the reference in the settings must still lead to a file.
  expect(await phone.files.exists(`${LIVE2D_APP_DATA_PATH}/mao/${Moc}`)).toBe(true);
});

test('only the files are named that an old archive really lacks', async () => {
  const name = Buffer.from([0x83, 0x5c, 0x83, 0x89]).toString('latin1');
  const settings = JSON.stringify({ FileReferences: { Moc: 'ソラ.moc3', Textures: ['ソラ.png'] } });
  const archive = await rawArchive({ 'mao.model3.json': settings, [`${name}.moc3`]: 'moc' });
  // The pattern ties the single name to the colon and the end of the message, so a "ソラ.moc3"
  // reported by mistake would fail the test.
  await expect(Live2DService.importLive2DModelFromZip(archive)).rejects.toThrow(/: ソラ\.png$/);
});

test('a figure that lacks a movement is imported, with the right letters', async () => {
  const name = Buffer.from([0x83, 0x5c, 0x83, 0x89]).toString('latin1');
  const Motions = { Idle: [{ File: 'ソラ.motion3.json' }, { File: 'gone.motion3.json' }] };
  // Missing physics and movements are tolerated, unlike the missing texture in the test above.
  const settings = JSON.stringify({ FileReferences: { Moc: 'mao.moc3', Physics: 'gone.json', Motions } });
  const archive = await rawArchive({ 'mao.model3.json': settings, 'mao.moc3': 'moc', [`${name}.motion3.json`]: '{}' });
  await Live2DService.importLive2DModelFromZip(archive);
  expect(await phone.files.exists(`${LIVE2D_APP_DATA_PATH}/mao/ソラ.motion3.json`)).toBe(true);
});

test('a figure only takes the place of another one when the user agrees', async () => {
  const screen = await openScreen('mao');
  const file = {
    name: 'mao.zip',
    uri: `file://${await pack({ 'mao.model3.json': SETTINGS, 'mao.moc3': 'new' })}`,
    size: 9,
  };
  vi.spyOn(phone.documents, 'pick').mockResolvedValue({ cancelled: false, files: [file] });
  // Each row has the button pressed, the content stored afterwards and the number of alerts.
  // Declining leaves "moc" after the question alone; agreeing stores "new" and shows a second
  // alert.
  for (const [pressed, moc, told] of [
    [0, 'moc', 1],
    [1, 'new', 2],
  ] as const) {
    alerts.mockClear();
    alerts.mockResolvedValueOnce(pressed);
    await screen.import();
    expect(alerts.mock.calls[0]?.[0]).toBe('Replace mao?');
    expect(alerts).toHaveBeenCalledTimes(told);
    expect(await readStored('mao/mao.moc3')).toBe(moc);
  }
});

test.each([
  ['without a model', { 'readme.txt': 'hello' }, 'No model3.json file found in the zip archive.'],
  ['with a number for references', { 'mao.model3.json': { FileReferences: 3 } }, 'FileReferences not found.'],
  [
    'that lacks files',
    { 'mao.model3.json': { FileReferences: { Moc: 'mao.moc3', Textures: ['a.png', 'b.png'] } } },
    'These files are missing: a.png, b.png',
  ],
  ['without references', { 'mao.model3.json': {} }, 'Invalid model3.json file: FileReferences not found.'],
  ['whose model has no name', { 'model3.json': SETTINGS }, '"model3.json" does not name its model.'],
])("an archive %s is rejected, and the stored model doesn't change", async (_, files, message) => {
  await Live2DService.importLive2DModelFromZip(await pack({ 'mao.model3.json': SETTINGS, 'mao.moc3': 'first' }));
  // `toThrow` with a string looks for a part of the message, so the rows needn't give the whole
  // text.
  await expect(Live2DService.importLive2DModelFromZip(await pack({ ...files, 'mao.moc3': 'second' }))).rejects.toThrow(
    message,
  );
  expect(await readStored('mao/mao.moc3')).toBe('first');
});

test('settings are kept when a model is replaced; unreadable folders are skipped', async () => {
  const archive = await pack({ 'mao.model3.json': SETTINGS });
  await Live2DService.importLive2DModelFromZip(archive);
  const [model] = await Live2DService.getLive2DModels();
  if (!model) throw new Error('There is no model');
  await Live2DService.saveLive2DModelConfig({ ...model, x: 0.1, scale: 2 });
  await Live2DService.saveLive2DModelSentimentMap({ ...model, sentimentsMap: { smile: 'joy,love' } });
  // The second import replaces the files of the model, but the position, scale and labels saved in
  // between must survive it.
  await Live2DService.importLive2DModelFromZip(archive);
  await phone.files.makeFolder(`${LIVE2D_APP_DATA_PATH}/bad`);
  await phone.files.writeText(`${LIVE2D_APP_DATA_PATH}/bad/bad.model3.json`, '{');
  expect(await Live2DService.getLive2DModels()).toMatchObject([
    { name: 'mao', x: 0.1, y: 0, scale: 2, sentimentsMap: { smile: 'joy,love' } },
  ]);
});

test('a label matches the first expression that contains it as a whole', () => {
  // "approval" is only a part of "disapproval" and must find nothing. "love" is in two lists, and
  // the first one wins. The number stands in for a damaged entry, which must not stop the search.
  const model = { sentimentsMap: { smile: 'joy,love', frown: 'disapproval', both: 'love', odd: 3 } } as never;
  const found = ['approval', 'love', 'disapproval', 'joy'].map((label) => expressionFor(model, label));
  expect(found).toEqual([undefined, 'smile', 'frown', 'smile']);
});

test.each([
  [undefined, 'neutral'],
  ['', 'neutral'],
  ['joy', 'joy'],
  ['joy,love,fear', '+3 sentiments'],
  [3, 'neutral'],
])('The labels %j are summed up as "%s"', (list, text) => {
  expect(labelSummary(list)).toBe(text);
});

/**
 * Imports through the service, so the screen doesn't ask about replacing. The list is loaded last,
 * because it has to include these imports. Any name works, since `pack` adds the "mao.moc3" that
 * the settings refer to.
 */
async function openScreen(...names: string[]): Promise<Live2DModels> {
  for (const name of names)
    await Live2DService.importLive2DModelFromZip(await pack({ [`${name}.model3.json`]: SETTINGS }));
  const screen = new Live2DModels();
  await screen.load();
  return screen;
}

/**
 * Reads the state at each call, so it returns the model with the latest changes.
 */
const modelNamed = (screen: Live2DModels, name: string) => {
  const found = screen.state.getState().models.find((model) => model.name === name);
  if (!found) throw new Error(`${name} is missing`);
  return found;
};

test('the last changes of each model are saved, also if another one is opened immediately', async () => {
  const screen = await openScreen('mao', 'rin');
  // Watches only from here on, so that writes during the imports aren't counted.
  const writes = vi.spyOn(phone.files, 'writeText');
  screen.view(modelNamed(screen, 'mao'));
  // `place` adds to the present values: 1 + 10 × 0.1 gives about 2. Rounding errors add up, hence
  // the comparisons with `closeTo`.
  for (let times = 0; times < 10; times++) screen.place({ scale: 0.1 });
  screen.toggleLabel('smile', 'joy');
  screen.toggleLabel('smile', 'love');
  // Takes "joy" out again, which leaves only "love" to be saved.
  screen.toggleLabel('smile', 'joy');
  screen.closeViewer();
  screen.view(modelNamed(screen, 'rin'));
  screen.place({ x: -0.05 });
  expect(modelNamed(screen, 'mao').scale).toBeCloseTo(2);
  await vi.waitFor(async () => {
    expect(await readStored('mao/config.json')).toMatchObject({ x: 0, scale: expect.closeTo(2) });
    expect(await readStored('mao/sentiment-map.json')).toEqual({ smile: 'love' });
    expect(await readStored('rin/config.json')).toEqual({ x: -0.05, y: 0, scale: 1 });
  }, 5000);
  // One write each for the config and the labels of "mao" and for the config of "rin": the ten
  // steps of the scale are saved together.
  expect(writes).toHaveBeenCalledTimes(3);
});

test('a label that is part of another one is a separate label; unknown labels are removed', async () => {
  const screen = await openScreen('mao');
  const labels = () => screen.state.getState().viewed?.sentimentsMap.frown;
  // The blank in " fear" makes it an unknown label, so the first change drops it and leaves
  // "disapproval,approval".
  screen.view({ ...modelNamed(screen, 'mao'), sentimentsMap: { frown: 'disapproval, fear', odd: 3 as never } });
  screen.toggleLabel('frown', 'approval');
  expect(labels()).toBe('disapproval,approval');
  screen.toggleLabel('frown', 'approval');
  screen.toggleLabel('frown', 'disapproval');
  expect(labels()).toBe('');
  screen.toggleLabel('odd', 'joy');
  expect(alerts).toHaveBeenCalledExactlyOnceWith('Error', expect.stringContaining('Unable to set sentiment map'));
});

test("a deleted model isn't created again by a late save; a preset model can't be deleted", async () => {
  const screen = await openScreen('mao', 'chitose');
  screen.view(modelNamed(screen, 'mao'));
  // Leaves a change that isn't saved yet when the model is deleted.
  screen.place({ y: 0.05 });
  await screen.delete('mao');
  await screen.delete('chitose');
  expect(alerts.mock.calls).toEqual([
    ['Delete Live2D Model', 'Are you sure you want to delete the model "mao"?', expect.anything()],
    ['Success', 'Live2D model "mao" deleted successfully.'],
    ['Delete Live2D Model', 'Preset models cannot be deleted.'],
  ]);
  expect(screen.state.getState().models.map(({ name }) => name)).toEqual(['chitose']);
  // Waits in real time until the pending save would have run; it would bring the folder back if
  // deleting didn't cancel it.
  await new Promise((resolve) => setTimeout(resolve, 700));
  expect(await phone.files.exists(`${LIVE2D_APP_DATA_PATH}/mao`)).toBe(false);
});
