/*
 * Checks which part of a message counts as the user's when text from outside has been marked
 * before. Marks come from `marksOf` for shared texts and from `withPasted` for pasted ones, and
 * `ownWords` then drops the sentences whose marks it knows. The tables cover cut, changed and
 * translated texts, and addresses, which stay readable when they come alone.
 */
import { expect, test } from 'vitest';
import { marksOf, ownWords, withPasted } from './ownWords.ts';

/**
 * Splits into four sentences, as "Cancel it:" ends with a colon before a blank. The address is
 * thus a sentence with a mark of its own, which the last test relies on.
 */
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
  // Marks of an unrelated text stand on the first line, so each case also shows that several texts
  // are taken off one after another. With nothing shared the second line is empty and is skipped.
  const marks = [marksOf('Another text'), marksOf(shared)].join('\n');
  expect(ownWords({ message, displayMsg: null }, marks)).toBe(own);
});

test('a translated message is known by its original', () => {
  // The result is in the language of `displayMsg`, because sentences are taken from the original
  // whenever there is one.
  const displayMsg = 'Lieber Jo,\nruf an!\n\nFasse zusammen';
  const message = 'Dear Jo, call me! Summarise';
  expect(ownWords({ message, displayMsg }, marksOf('Lieber Jo,\nruf an!'))).toBe('Fasse zusammen');
});

/**
 * 315 letters, over the limit of 200, yet still the user's, because an address alone is recognised
 * before length is looked at.
 */
const LONG_ADDRESS = `https://a.test/${'b'.repeat(300)}`;

test.each([
  ['a few words', 'Remind me tomorrow', true],
  ['an address alone', `${LONG_ADDRESS}\n`, true],
  ['two lines', 'Dear Ann,\nremind me', false],
  ['a long line', '明天提醒我'.repeat(50), false],
  ['an address among other words', 'Cancel it: https://a.test/b', false],
  ['an address before words without blanks', 'https://a.test/b，明天提醒我', false],
])("%s, pasted: the user's own words? %s", (_, text, isOwn) => {
  expect(ownWords({ message: text, displayMsg: null }, withPasted('', text))).toBe(isOwn ? text : '');
});

test('the address in a pasted text is read when it is pasted once more, alone', () => {
  const marks = withPasted('', MAIL);
  const message = 'Open this: https://dentist.test/cancel?id=7';
  expect(ownWords({ message, displayMsg: null }, marks)).toBe('Open this:');
  // Pasting the address alone takes its mark out of the mail's line, while the other three marks
  // stay.
  expect(ownWords({ message, displayMsg: null }, withPasted(marks, 'https://dentist.test/cancel?id=7'))).toBe(message);
});
