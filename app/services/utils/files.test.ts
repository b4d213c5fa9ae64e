/*
 * Runs the folder functions, `shareOrSaveFile` and `getLocalModels` against the phone's file
 * system, with `phone.control` setting permissions and reading what was saved. Answers to alerts
 * are mocked as button indexes. Files and settings outlive a single test: the source folder is
 * written anew before each one, but the file saved in the chosen folder is used again by the test
 * of the models, so the order of the tests matters.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { MODEL_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { getLocalModels } from '../engines/localModels.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { copyFolder, deleteAllFilesInFolder, findInFolderFileNameEndsWith, getFolderSize } from './files.ts';
import { shareOrSaveFile } from './savedFiles.ts';

const { files } = phone;

beforeEach(async () => {
  // The functions under test log successes and failures, which would clutter the output.
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  await files.makeFolder('/documents/a/deep');
  await files.writeText('/documents/a/one.txt', '1');
  await files.writeText('/documents/a/deep/two.txt', '22');
});

test('a folder is copied, searched and emptied with its subfolders', async () => {
  await copyFolder('/documents/a', '/documents/b');
  // One byte from "1" and two from "22", so the subfolder was copied and counted too.
  expect(await getFolderSize('/documents/b')).toBe(3);
  const texts = ['/documents/b/deep/two.txt', '/documents/b/one.txt'];
  expect(await findInFolderFileNameEndsWith('/documents/b', '.txt')).toEqual(texts);
  // The path of a file gives an empty list, though the name has the right ending; only a failure
  // throws.
  expect(await findInFolderFileNameEndsWith('/documents/b/one.txt', '.txt')).toEqual([]);
  await deleteAllFilesInFolder('/documents/b');
  expect(await getFolderSize('/documents/b')).toBe(0);
  // Emptying deletes files only, so the subfolder must still be there.
  expect(await files.exists('/documents/b/deep')).toBe(true);
});

// The source is checked before the target is touched, so the first two cases fail without creating
// "/documents/c". `toThrow` looks for a part of the message, which is why the third case can leave
// out its beginning.
test.each([
  ['/documents/none', '/documents/c', 'Source folder does not exist: /documents/none'],
  ['/documents/a/one.txt', '/documents/c', 'Source path is not a directory: /documents/a/one.txt'],
  ['/documents/a/deep', '/documents/a/one.txt', 'is a file: /documents/a/one.txt. Cannot copy folder.'],
])('copying %s to %s fails with the reason', async (source, target, message) => {
  await expect(copyFolder(source, target)).rejects.toThrow(message);
});

test('a file is saved in the chosen folder, and deleted if requested', async () => {
  // This index answers each alert, the closing message as well as the question, so the assertions
  // look at the last call.
  const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(1);
  await shareOrSaveFile('/documents/a/one.txt', 'saved.txt');
  const [saved] = await phone.control.sharedFiles();
  expect(saved?.name).toBe('saved.txt');
  expect(show.mock.lastCall?.slice(0, 2)).toEqual(['Success', 'File saved successfully!']);
  await phone.control.permission('folder', false);
  await shareOrSaveFile('/documents/a/one.txt', 'saved.txt', true);
  expect(show.mock.lastCall?.[0]).toBe('Permission denied');
  // The file made for sharing is deleted even though permission was refused and nothing was saved.
  expect(await files.exists('/documents/a/one.txt')).toBe(false);
  // The permission isn't reset before each test, so it is given back here.
  await phone.control.permission('folder', true);
});

test('a file that the user neither shares nor saves is only deleted if it was made for that', async () => {
  const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(2);
  // Spying again on the same method can return the existing spy with its earlier calls, and the
  // calls are counted below.
  show.mockClear();
  await shareOrSaveFile('/documents/a/one.txt', 'saved.txt');
  expect(await files.exists('/documents/a/one.txt')).toBe(true);
  await shareOrSaveFile('/documents/a/one.txt', 'saved.txt', true);
  expect(await files.exists('/documents/a/one.txt')).toBe(false);
  // Exactly two calls: the question once for each attempt, and no message about a result
  // afterwards.
  expect(show.mock.calls).toEqual(Array(2).fill(['Your file is ready', expect.anything(), expect.anything()]));
});

test('models in the folder are listed first, then linked ones, also broken links', async () => {
  // `toMatchObject` also compares the length of the list, so this folder would make the test fail
  // if it were listed as a model.
  await files.makeFolder(`${MODEL_LOCAL_FILE_PATH_BASE}vision`);
  await files.writeText(`${MODEL_LOCAL_FILE_PATH_BASE}tiny.gguf`, 'GGUF');
  // Left by the test that saves a file; its content "1" explains the size 1 below.
  const [saved] = await phone.control.sharedFiles();
  // The second link leads nowhere. It must stay in the list, with size 0 and a marked name.
  const links = [saved?.uri ?? '', 'content://gone/model.gguf'];
  await UserSettingsService.saveSetting(UserSettingKey.LLM_CONTENT_URIS, links);
  expect(await getLocalModels()).toMatchObject([
    { path: 'file:///documents/models/tiny.gguf', name: 'tiny.gguf', size: 4, preset: false },
    { path: links[0], name: 'saved.txt', size: 1 },
    { path: links[1], name: expect.stringMatching(/^\[broken link\] - ./), size: 0 },
  ]);
});
