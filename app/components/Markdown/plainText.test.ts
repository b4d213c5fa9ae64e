import { expect, test } from 'vitest';
import { plainText } from './plainText.ts';

test.each([
  ['**Hi!** I am Veyra, *smiles* ~~sadly~~', 'Hi! I am Veyra, smiles sadly'],
  [
    '# Tea\n\n- green `x < 1`\n- [black](https://a.test)\n  - hot\n\n> So\n> be it',
    'Tea green x < 1 black hot So be it',
  ],
  ['| A | B |\n|---|---|\n| 1 | *2* |', 'A, B; 1, 2'],
  ['One<br>two  \nthree\n\n---\n\n$a^2$ & <b>', 'One two three a^2 & <b>'],
  ['```js\nlet a\n```', 'let a'],
  // A formula stands alone on a line of its own, not behind its first letter.
  ['a$$b$$', 'ab'],
])('%s', (text, plain) => {
  expect(plainText(text)).toBe(plain);
});
