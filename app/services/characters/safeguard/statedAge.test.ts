import { expect, test } from 'vitest';
import { CHARACTERS } from '../../../models/characters/CHARACTERS.ts';
import { statesAgeUnder18 } from './statedAge.ts';

test.each([
  'Mia is twelve and learning to be a witch.',
  "I'm 12!",
  'She is sixteen.',
  'A 15-year-old student',
  '16yo girl',
  '14 y/o, shy',
  'Age: 17\nHeight: 160 cm',
  '**Age:** 13',
  '[Character("Mia") Age("15 years old")]',
  '"age": 9,',
  'aged eleven',
  '500 years old, but she looks like a 12 year old.',
  'Age: 400 (looks 10)',
  "Tim is Anna's 12-year-old brother. Anna is 25 years old.",
  'At the age of 15 she is the youngest knight.',
  'Age：１６',
  'Tiene 14 años.',
  'una niña de doce años',
  'Elle a douze ans.',
  'Tem 15 anos.',
  'Ma 16 lat.',
  'szesnastoletnia? 16-letnia',
  'Ей двенадцать лет.',
  '12歳の女の子',
  '她今年十五岁',
  '열두 살 소녀',
  '17세',
  'Cô bé mười hai tuổi',
])('%j states an age under 18', (text) => expect(statesAgeUnder18(text)).toBe(true));

test.each([
  'Eleonora is twenty and will be queen.',
  'Isabella is thirty-four and a social worker.',
  'She is twenty five years old.',
  'Age: 18',
  'Age: 5000',
  'Age: 10 thousand years',
  'She is four hundred years old.',
  'Her level is 12.',
  "He is 5'11 and has two cats.",
  'He is two metres tall and is one of a kind.',
  'It was built 12 years ago. It is ten.',
  'Age: 34. At the age of 12 she lost her parents.',
  'Maria, 41 years old, lives with her 12-year-old son.',
  'Anna is 30. When she was nine, she moved to Riga.',
  "Il y a 12 ans, c'était un marin.",
  'Tiene treinta y dos años.',
  'Ей двадцать пять лет.',
  'Был здесь 12 лет назад',
  '她二十五岁',
  '18歳',
  '스물다섯 살',
  'hai mươi lăm tuổi',
])("%j doesn't state an age under 18", (text) => expect(statesAgeUnder18(text)).toBe(false));

test('of the built-in characters the right ones are under 18', () => {
  const young = CHARACTERS.filter(({ charCard: { data } }) =>
    statesAgeUnder18([data.description, data.personality, data.scenario].join('\n')),
  );
  expect(young.map(({ id }) => id)).toEqual(['niziiro', 'chitose', 'davuz', 'ruby', 'hana']);
});

test('long texts are checked quickly', () => {
  const text = 'when the 12 year old 7 is a age when she was '.repeat(5000);
  const start = performance.now();
  statesAgeUnder18(text);
  statesAgeUnder18(' '.repeat(200_000) + 'a'.repeat(200_000));
  expect(performance.now() - start).toBeLessThan(2000);
});
