import { expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { cleanFtsQuery, extractNouns, prepareFTS5Query, searchExpression } from './fullTextSearch.ts';

test('a text becomes a search expression without anything that could break it', async () => {
  expect(prepareFTS5Query('ok go')).toBe('');
  expect(prepareFTS5Query('Horse!')).toBe('horse*');
  expect(cleanFtsQuery("dog's")).toBe('dogs');
  await phone.database.execute('CREATE VIRTUAL TABLE Found USING fts5(Text)');
  await phone.database.execute("INSERT INTO Found VALUES ('A teahouse stands near the old river')");
  for (const text of [
    `"quoted" horses'); DROP TABLE x -- near (the) old river NOT blue*`,
    'the old\friver\vnear\u00a0warm\u2028bread',
  ]) {
    const query = prepareFTS5Query(text);
    expect(query).toMatch(/^\([a-z0-9 ]+( AND [a-z0-9 ]+)+\) OR \([a-z0-9 ]+\*( OR [a-z0-9 ]+\*)+\)$/);
    const [found] = await phone.database.execute('SELECT * FROM Found WHERE Found MATCH ?', [query]);
    expect(found?.rows).toHaveLength(1);
  }
});

test.each([
  ['What does E-47 mean?', 'The display shows E-47 when it is empty.', 'Of 47 people, e is the last letter.'],
  ['Is version 2.10 out?', 'Since 2.10 it is quicker.', 'There were 10 of them, then 2.'],
])('"%s" finds words as they are joined', async (question, answer, other) => {
  await phone.database.execute('CREATE VIRTUAL TABLE IF NOT EXISTS Joined USING fts5(Text)');
  await phone.database.execute('INSERT INTO Joined VALUES (?), (?)', [answer, other]);
  const [found] = await phone.database.execute('SELECT Text FROM Joined WHERE Joined MATCH ?', [
    searchExpression(question),
  ]);
  expect(found?.rows).toEqual([{ Text: answer }]);
});

test('nouns are found in the singular', () => {
  expect(extractNouns('Two wolves live near old churches')).toEqual(['two wolf', 'old church']);
});

test('a text of any length is searched for at once', () => {
  const middle = 'Every quiet morning she walks slowly through heavy rain to buy fresh bread for small dogs. '.repeat(
    1100,
  );
  const start = performance.now();
  const query = prepareFTS5Query(`My grandmother keeps bees. ${middle} Where is the lighthouse?`);
  // An earlier version took a minute.
  expect(performance.now() - start).toBeLessThan(5000);
  expect(query).toContain('grandmother*');
  expect(query).toContain('lighthouse*');
});
