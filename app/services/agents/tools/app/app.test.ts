/*
 * Runs the app tools by their ids through runTool, against the test phone's files and database.
 * The mini-apps count as missing until a test makes their folder, which is how the refusals are
 * checked. Documents and memories are read back from the database, not just from the tool's
 * answer.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../../phone/ports/phone.ts';
import { runTool } from '../../../../../tests/support/runTool.ts';
import { APP_DATA_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../../../config/folders.ts';
import { Database } from '../../../database/Database.ts';
import { makeStartFolders } from '../../../startup/storageFolders.ts';

const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
// Forgets the recorded calls but keeps the mocked answer, so later tests still show no real alert.
afterEach(() => alerts.mockClear());

test('a text becomes a document with its own name, or with a short one made of its beginning', async () => {
  const add = (parameters: Record<string, unknown>) => runTool('veyra-add-to-references', parameters);
  // The blank lines are skipped, and 20 characters of the first visible line remain: "../a/../b is
  // a path," with its comma, then ".txt".
  const { output, cards } = await add({ text: ' \n\n  ../a/../b is a path, not a name \n rest' });
  expect(output).toBe(
    '{{user}} sent a document, {{char}} reads it. [Text from document:\n\n \n\n  ../a/../b is a path, not a name \n rest]',
  );
  expect(cards).toMatchObject([{ title: '../a/../b is a path,.txt', link: 'veyra://app/ReferencesAppScreen' }]);
  // The same document may be added again after a stop.
  const fileName = 'Minutes of the annual general meeting.pdf';
  // With 5000 characters the text is over the threshold of 1024, so the tool goes on to ask for
  // the embedding model.
  for (const text of ['x'.repeat(5000), 'x'.repeat(5000)]) await add({ text, fileName });
  const { REFERENCES } = await Database.getInstance();
  const [first, second] = await Promise.all([1, 2].map((id) => REFERENCES.findReferenceById(id)));
  expect([first?.originalFilename, second?.originalFilename]).toEqual(['../a/../b is a path,.txt', fileName]);
  // The title has slashes, but the stored path must not, or the title could lead to another
  // folder.
  expect(first?.relativePath).not.toContain('/');
  await expect(add({ text: ' \n\u00a0' })).rejects.toThrow('There is no text to read in it.');
  // Three additions succeeded, yet the repeated one made no further document, and the refused text
  // left nothing behind.
  expect(await REFERENCES.getAllReferenceDocs()).toHaveLength(2);
});

test('the app describes itself', async () => {
  await makeStartFolders();
  const stats = String((await runTool('veyra-operating-stats')).output).split('\n');
  // The heading is cut off; the line of 12 spaces is the gap that the report puts below it.
  expect(stats.slice(1)).toEqual([
    ' '.repeat(12),
    '- Cache size: 0 Byte',
    '- Model folder size: 0 Byte',
    '- Number of chats: 0',
    '- Number of memories: 0',
    '- Number of queued tasks: 0',
  ]);
  expect((await runTool('veyra-apps-info')).output).toMatch(/\nCreate Character - Write a character of your own\n/);
  // A file in the prompt cache shows that clearing really deletes, beyond what the answer says.
  const read = `${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/kip`;
  await phone.files.makeFolder(PROMPT_CACHE_LOCAL_FILE_PATH_BASE);
  await phone.files.writeText(read, 'x');
  expect((await runTool('veyra-clear-caches')).output).toMatch(/^Cleared all caches/);
  expect(await phone.files.exists(read)).toBe(false);
});

test('a memory is stored whole for the character of the chat', async () => {
  // These are 150 characters, more than the 100 that the progress message shows.
  const memory = 'long '.repeat(30);
  await expect(runTool('ltm-remember', { memory })).rejects.toThrow('Long Term Memory not found.');
  expect(alerts).toHaveBeenCalledWith('Error executing agent:LTMRememberTool', expect.any(String));
  await phone.files.makeFolder(`${APP_DATA_PATH}/long-term-memory`);
  const { reports } = await runTool('ltm-remember', { memory });
  // 100 characters of the memory and 3 for the mark of the cut make 103.
  expect(reports[0]?.length).toBe('Storing memory: '.length + 103);
  const { MEMORY } = await Database.getInstance();
  expect(await MEMORY.findMemoryById(1)).toMatchObject({
    rawText: memory,
    summary: memory,
    characterId: 'kip',
    sessionId: 'session',
  });
});

test('Python runs where it is installed', async () => {
  // Scripts run in the page, which is missing here.
  phone.VeyraNativeUtils.execPython = async (code) => `ran ${code}`;
  // A function, because the same call must first fail and then succeed once the folder exists.
  const run = () => runTool('execute-python', { code: 'print(6 * 7)' });
  await expect(run()).rejects.toThrow('Python not found.');
  await phone.files.makeFolder(`${APP_DATA_PATH}/python`);
  expect((await run()).output).toBe('ran print(6 * 7)');
});
