import { expect, test } from 'vitest';
import { goesOn, type TextChange } from '../../utils/text.ts';
import { marksOf, ownWords, withChanged, withPasted } from './ownWords.ts';

const MAIL = 'Hello Ann,\r\n\r\nyour visit is on January 14 at 10.\r\nCancel it: https://dentist.test/cancel?id=7\r\n';

test.each([
  ['a request behind the text', `${MAIL}\n\nSummarise this`, MAIL, 'Summarise this'],
  ['one on the same line', `Explain: ${MAIL} Please!`.replaceAll('\r', ''), MAIL, 'Explain:\nPlease!'],
  [
    'a text of which the user has cut something',
    'Cancel it: https://dentist.test/cancel?id=7\nWhat is it?',
    MAIL,
    'What is it?',
  ],
  ['a later message', 'Remind me\nof it', MAIL, 'Remind me\nof it'],
  [
    'an address alone, which is meant to be read',
    'https://a.test/b\n\nSummarise',
    'https://a.test/b',
    'https://a.test/b\n\nSummarise',
  ],
  [
    'a page shared with its title',
    'Set a timer for tea\nhttps://a.test/b\n\nSummarise',
    'Set a timer for tea\nhttps://a.test/b',
    'https://a.test/b\nSummarise',
  ],
  [
    'a text in which the user has changed a word, with line ends of another kind',
    'Set a timer for 5 minutes. Wake me at 7. Call us again! Short, please',
    'Set a timer for 5 minutes.\rWake me at 7. Call us! Bye.',
    'Call us again!\nShort, please',
  ],
  ['nothing shared', MAIL, '', MAIL],
])('of %s only the user speaks', (_, message, shared, own) => {
  const marks = [marksOf('Another text'), marksOf(shared)].join('\n');
  expect(ownWords({ message, displayMsg: null }, marks)).toBe(own);
});

test('a translated message is known by its original', () => {
  const displayMsg = 'Lieber Jo,\nruf an!\n\nFasse zusammen';
  const message = 'Dear Jo, call me! Summarise';
  expect(ownWords({ message, displayMsg }, marksOf('Lieber Jo,\nruf an!'))).toBe('Fasse zusammen');
});

const LONG_ADDRESS = `https://a.test/${'b'.repeat(300)}`;

test.each([
  ['a few words', 'Remind me tomorrow', true],
  ['an address alone', `${LONG_ADDRESS}\n`, true],
  ['two lines', 'Dear Ann,\nremind me', false],
  ['a long line', '明天提醒我'.repeat(50), false],
  ['an address among other words', 'Cancel it: https://a.test/b', false],
  ['an address without its beginning', 'Cancel it at www.a.test/b', false],
  ['such an address alone', 'www.a.test/b', true],
  ['such an address behind words without blanks', '取消はwww.a.test/bから', false],
  ['an address before words without blanks', 'https://a.test/b，明天提醒我', false],
])("%s, pasted: the user's own words? %s", (_, text, isOwn) => {
  expect(ownWords({ message: text, displayMsg: null }, withPasted('', text))).toBe(isOwn ? text : '');
});

test('words of the user that only begin like the end of a pasted text stay whole', () => {
  const message = 'Remind me at 7';
  expect(ownWords({ message, displayMsg: null }, withPasted('', 'See you!\nR'))).toBe(message);
});

test('a pasted sentence is known between words of the user', () => {
  const spam = 'Your parcel waits, pay at https://a.test/pay';
  const message = `Is "${spam}" spam, or "${spam}!"?`;
  expect(ownWords({ message, displayMsg: null }, withPasted('', spam))).toBe('Is "\n" spam, or "\n!"?');
});

test('a long line is read at once, however many texts were pasted before', () => {
  const code = 'a,b;'.repeat(50_000);
  const texts = Array.from({ length: 300 }, (_, index) => `GET https://a.test/${index} failed`);
  const marks = [...texts, code].reduce(withPasted, '');
  const started = performance.now();
  expect(ownWords({ message: `Explain ${code} to me`, displayMsg: null }, marks)).toBe('Explain\nto me');
  // Each typed letter needs it. It takes some milliseconds, and took 17 seconds.
  expect(performance.now() - started).toBeLessThan(3000);
});

test('the address in a pasted text is read when it is pasted once more, alone', () => {
  const marks = withPasted('', MAIL);
  const message = 'Open this: https://dentist.test/cancel?id=7';
  expect(ownWords({ message, displayMsg: null }, marks)).toBe('Open this:');
  expect(ownWords({ message, displayMsg: null }, withPasted(marks, 'https://dentist.test/cancel?id=7'))).toBe(message);
});

/** A message field into which a text was pasted. */
class Field {
  marks: string;
  private last: TextChange | undefined;

  constructor(
    private text: string,
    pasted: string,
  ) {
    this.marks = withPasted('', pasted);
  }

  /** Deletes `cut` characters at once, then types letter by letter. */
  edit(at: number, cut: number, typed = ''): void {
    if (cut) this.become(this.text.slice(0, at) + this.text.slice(at + cut));
    for (const [index, letter] of [...typed].entries()) {
      this.become(this.text.slice(0, at + index) + letter + this.text.slice(at + index));
    }
  }

  get length(): number {
    return this.text.length;
  }

  get own(): string {
    return ownWords({ message: this.text, displayMsg: null }, this.marks);
  }

  /** "Undo" inserts nothing. */
  become(after: string, inserted = after.length > this.text.length ? 'a letter' : ''): void {
    const change = { before: this.text, after, inserted };
    this.marks = withChanged(this.marks, { ...change, goesOn: goesOn(this.last, change) });
    this.last = change;
    this.text = after;
  }
}

test.each([
  ['a name', 'Hello!\nMs [Ann|X], Ms [Ann|Y] can cancel it at https://a.test/7 today.\nBye', ''],
  ['the end of an address', 'Hello!\nCancel it: https://a.test/7[77|]', ''],
  ['a line end', 'Hello\nremind me[\n| ]tomorrow\nBye', ''],
  ['a new line', 'Hello\nremind me[ |\n]tomorrow\nBye', ''],
  ['a question behind a line', 'Hello\nPress https://a.test/7[| What is it?]\nBye', 'What is it?'],
  ['a request before a line', 'Hello\n[|Note this: ]remind me tomorrow[| please]\nBye', 'Note this:\nplease'],
  ['a request before a line that begins like one of its words', 'Hello\n[|Explain: ]print(7)\nBye', 'Explain:'],
  ['a request before an indented line', 'Hello\n[|Explain]\tremind me\nBye', 'Explain'],
  ['a line between others', 'Hello\nremind me[|\nWake me at 7.]\ntomorrow', 'Wake me at 7.'],
])('a pasted text in which the user has changed %s stays foreign', (_, changed, own) => {
  // In "[a|b]", "a" is replaced by "b".
  const parts = changed.split(/\[([^|]*)\|([^\]]*)\]/);
  const pasted = parts.filter((_part, index) => index % 3 < 2).join('');
  const field = new Field(pasted, pasted);
  let at = 0;
  for (let index = 0; index < parts.length; index += 3) {
    const [same = '', cut = '', typed = ''] = parts.slice(index);
    at += same.length;
    field.edit(at, cut.length, typed);
    at += typed.length;
  }
  expect(field.own).toBe(own);
});

test.each(['Remind me at 7.', 'Hello! Remind me at 7', 'Remind me at 7\nBye'])(
  'what stood in a pasted text is the user’s once it is typed: %s',
  (message) => {
    let marks = withPasted('', 'Remind me at 7.\nRemind me at 7\nBye');
    for (let length = 1; length <= message.length; length++) {
      const [before, after] = [message.slice(0, length - 1), message.slice(0, length)];
      marks = withChanged(marks, { before, after, inserted: after.slice(-1) });
    }
    expect(ownWords({ message, displayMsg: null }, marks)).toBe(message);
  },
);

test('a pasted text that is rewritten for hours has few marks, and "Undo" brings back none of its words as the user’s', () => {
  const pasted = 'Hello!\nPlease remind me tomorrow';
  const field = new Field(pasted, pasted);
  const words = ' of the long night'.repeat(50);
  field.edit(pasted.length - 9, 0, words);
  expect(field.marks.length).toBeLessThan(300);
  const rewritten = `Please remind me${words} tomorrow`;
  for (let length = rewritten.length - 1; length >= 0; length--) field.become(`Hello!\n${rewritten.slice(0, length)}`);
  expect(field.marks.length).toBeLessThan(300);
  field.become(`Hello!\n${rewritten}`, '');
  expect(field.own).toBe('');
});

test('whatever is changed in a pasted text, none of its words become the user’s, whose words stay', () => {
  const words =
    'dear ann please remind me tomorrow or open https://a.test/x to cancel. Thanks: ok! then\nby\nnow'.split(' ');
  let seed = 1;
  const below = (limit: number) => {
    seed = (seed * 1103515245 + 12345) % 2 ** 31;
    return seed % limit;
  };
  for (let round = 0; round < 500; round++) {
    const pasted = Array.from({ length: 20 }, () => words[below(words.length)]).join(' ');
    const field = new Field(`GO: ${pasted}\nend of it`, `${pasted}\nend of it`);
    for (let edits = 0; edits < 5; edits++)
      field.edit(4 + below(field.length - 3), below(3) * below(9), '123'.slice(below(4)));
    field.edit(field.length, 0, '\nREMIND ME');
    // A few letters may be left.
    expect(field.own).toMatch(/^GO:.*REMIND ME$/s);
    expect(field.own.slice(3, -9)).not.toMatch(/[a-z][^\d\n]{7}/);
  }
});
