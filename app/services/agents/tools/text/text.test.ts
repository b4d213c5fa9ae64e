import { expect, test } from 'vitest';
import { phone } from '../../../../../phone/ports/phone.ts';
import { runTool } from '../../../../../tests/support/runTool.ts';
import { REFERENCES_APP_PATH } from '../../../../config/folders.ts';

test('matches are removed as they stand, whatever their case', async () => {
  const left = (input: string, ...regexMatches: string[]) =>
    runTool('remove-matches', { input }, { trigger: { regexMatches } });
  expect((await left('Hello abc a.c (HELLO', 'a.c', '', 'hello')).output).toBe(' abc  (');
  expect((await left('a [b', '[')).output).toBe('a b');
});

test.each([
  ['0', '0'],
  ['false', 'false'],
  ['null', ''],
  ['""', ''],
  ['({ a: [1] })', '{"a":[1]}'],
  ['"text"', 'text'],
])('eval of %s gives "%s"', async (code, output) => {
  expect((await runTool('eval', { code })).output).toBe(output);
});

test('the form of a reply also stands in the text where the model takes no grammar', async () => {
  const structure = (ignoresGrammars: boolean) =>
    runTool(
      'structure-output',
      { grammar: 'root ::= "Yes"' },
      { previous: { output: 'Say yes' }, context: { ignoresGrammars } },
    );
  expect(await structure(false)).toMatchObject({ output: 'Say yes', grammar: 'root ::= "Yes"' });
  expect((await structure(true)).output).toMatch(/^Say yes\n\nWrite .*\nroot ::= "Yes"$/);
});

test('a wait lasts as long as the number at its beginning says', async () => {
  const started = Date.now();
  await runTool('wait', { timeMs: '50ms' });
  expect(Date.now() - started).toBeGreaterThan(45);
  await runTool('wait', { timeMs: '-5' });
  expect(Date.now() - started).toBeLessThan(5000);
});

test('a picture is copied for the chat, from the folders of the app alone', async () => {
  await phone.files.makeFolder('/documents/user-chat-images');
  await phone.files.copyAsset('profile.jpg', '/documents/my.photo.jpeg');
  const { imgPath, output } = await runTool('display-image', { imagePath: ' file:///documents/my.photo.jpeg ' });
  expect(output).toBe('');
  expect(imgPath).toMatch(/^[\da-f-]{36}\.jpeg$/);
  expect(await phone.files.exists(`/documents/user-chat-images/${imgPath}`)).toBe(true);
  for (const imagePath of ['/etc/passwd', '/documents/../../secret']) {
    await expect(runTool('display-image', { imagePath })).rejects.toThrow('DisplayImageTool: Error executing tool');
  }
});

test("only the user's own agents read documents of the app", async () => {
  const fileUri = `${REFERENCES_APP_PATH}/passwords.txt`;
  await phone.files.makeFolder(REFERENCES_APP_PATH);
  await phone.files.writeText(fileUri, 'rosebud');
  const read = (isImported: boolean) => {
    const context = { agent: { id: 'reader', toolsData: [], isImported } };
    return runTool('extract-text-from-file', { fileUri }, { context });
  };
  expect((await read(false)).output).toBe('rosebud');
  await expect(read(true)).rejects.toThrow("can't read");
});
