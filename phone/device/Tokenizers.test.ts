/*
 * Checks tokenizing through `phone` with small vocabularies: the ids, the switch to a replaced
 * file, and the errors for files that are missing or broken.
 */
import { expect, test } from 'vitest';
import { emotionModel } from '../../tests/support/emotionModel.ts';
import { phone } from '../ports/phone.ts';

const FILE = '/documents/tokenizer.json';
/** After four marks, 256 bytes and the beginnings of the word. */
const HAPPY = 4 + 256 + 4;

test('A text becomes numbers between its two marks, by whatever file lies there now', async () => {
  await phone.files.writeText(FILE, emotionModel({ happy: 0 })['tokenizer.json']);
  expect(await phone.Tokenizers.tokenizeRoberta(FILE, ' happy')).toEqual([0, HAPPY, 2]);
  expect(await phone.Tokenizers.tokenizeBgeM3(FILE, '')).toEqual([0, 2]);

  await phone.files.writeText(FILE, emotionModel({ sad: 0, happy: 0 })['tokenizer.json']);
  // With "sad" ahead of "happy" in the vocabulary, the id moves up by 3, from 264 to 267. The old
  // file's parser would still give 264.
  expect(await phone.Tokenizers.tokenizeRoberta(FILE, ' happy')).toEqual([0, HAPPY + ' sad'.length - 1, 2]);
});

test.each([
  ['missing', '/documents/none.json', 'none.json does not exist'],
  ['broken', '/documents/broken.json', 'JSON'],
])('A %s file fails and says so, each time', async (_, file, message) => {
  await phone.files.writeText('/documents/broken.json', '{');
  await expect(phone.Tokenizers.tokenizeRoberta(file, 'x')).rejects.toThrow(message);
  // The second call shows that a failure isn't kept as if it were a parser.
  await expect(phone.Tokenizers.tokenizeRoberta(file, 'x')).rejects.toThrow(message);
});
