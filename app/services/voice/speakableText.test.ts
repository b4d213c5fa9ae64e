import { expect, test } from 'vitest';
import { speakableText } from './speakableText.ts';

test.each([
  ['He *smiles* at "you", 🙂 wow!!', 'He smiles at you, wow!!'],
  ['A well-known time: 10:30.', 'A well known time 10 30.'],
  ['Don’t pay $5, nor 20 % of 3€.', "Don't pay $5, nor 20 % of 3€."],
  ['2 + 2 = 4, and -4 °C', '2 + 2 = 4, and -4 °C'],
  ['Add 1/2 cup and/or 2*3 eggs', 'Add 1/2 cup and or 2×3 eggs'],
  ['See [the map](https://example.com/a_(b)) there', 'See the map there'],
  ['- one\n- two', 'one two'],
  ['| Name | Age |', 'Name, Age'],
  ['cafe\u0301 and ü', 'café and ü'],
  ['नमस्ते। สวัสดี', 'नमस्ते. สวัสดี'],
  ['مرحبا، كيف حالك؟ 你好，世界、我！', 'مرحبا, كيف حالك? 你好, 世界, 我!'],
  ['Well… no', 'Well... no'],
  ['I ❤️ it 1️⃣', 'I it 1'],
  ['🙂 … !!!', ''],
])('%s', (text, spoken) => {
  expect(speakableText(text)).toBe(spoken);
});
