import { expect, test } from 'vitest';
import { SentenceAggregator } from './SentenceAggregator.ts';

/** What is spoken after each piece, and at last at the end of the reply. */
function spoken(pieces: string[], options?: ConstructorParameters<typeof SentenceAggregator>[1]): string[][] {
  let said: string[] = [];
  const sentences = new SentenceAggregator((text) => said.push(text), options);
  const next = (step: () => void) => {
    said = [];
    step();
    return said;
  };
  return [...pieces.map((piece) => next(() => sentences.addFragment(piece))), next(() => sentences.flush())];
}

test.each([
  ['as soon as they are whole', ['Hello wor', 'ld. How are', ' you?'], [[], ['Hello world.'], ['How are you?'], []]],
  ['not at an abbreviation', ['Take e.g. two. Then rest'], [['Take e.g. two.'], ['Then rest']]],
  ['not within a number', ['It costs 3.', '50 euros.', ' Buy it'], [[], ['It costs 3.50 euros.'], [], ['Buy it']]],
  ['behind a number', ['I have 3.', ' You have 4.'], [[], ['I have 3.'], ['You have 4.']]],
  ['in scripts without blanks', ['你好！我是', '维拉。'], [['你好！'], ['我是维拉。'], []]],
  ['in Arabic', ['كيف حالك؟ أنا', ' بخير'], [['كيف حالك؟'], [], ['أنا بخير']]],
  [
    'with an item',
    ['You need:\n- flour', '\n- two', ' eggs\n\nMix\nwell'],
    [['You need:.'], ['- flour.'], ['- two eggs.'], ['Mix\nwell']],
  ],
  ['in Hindi', ['नमस्ते। आप कैसे'], [['नमस्ते।'], ['आप कैसे']]],
])('sentences end %s', (_, pieces, expected) => {
  expect(spoken(pieces)).toEqual(expected);
});

test('text between asterisks with several sentences is removed completely', () => {
  const pieces = ['*She waves. ', 'She smiles.* ', 'Hello! ', '*She sits. She nods.* ', 'Bye.'];
  const heard = spoken(pieces, { removeAsteriskContent: true }).flat();
  expect(heard.filter(Boolean)).toEqual(['Hello!', 'Bye.']);
});

test("an asterisk between spaces doesn't start an action", () => {
  const pieces = ['You need:\n* flour\n* eggs\n\n', 'That makes 5 * 3 cups. ', 'Enjoy it.'];
  const heard = spoken(pieces, { removeAsteriskContent: true }).flat();
  expect(heard).toEqual(['You need:.', '* flour.', '* eggs.', 'That makes 5 * 3 cups.', 'Enjoy it.']);
});

test('short sentences are combined, and actions can be removed', () => {
  const options = { minSentenceLength: 20, removeAsteriskContent: true };
  expect(spoken(['Yes. No. ', 'It is *smiles* a fine day. ', '*waves*'], options)).toEqual([
    [],
    ['Yes. No. It is a fine day.'],
    [],
    [''],
  ]);
});
