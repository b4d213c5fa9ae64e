import { findTimes } from './findTimes.ts';
import { signsOf, type TimeQuestion } from './readTime.ts';

/** Words that change nothing about a time: "Hm, let's say at 8, please." */
const FILLERS = new Set(
  `a about actually an and around at be better but can could do fine for good great guess hm hmm how i i'd i'll in instead
  is it it's just let let's like make maybe me need nice no not of ok okay on perfect perhaps please pls rather ring say set
  so sounds sure thank thanks that that's the then there think this to uh uhm um up wake want well will works would yeah yep
  yes you`.split(/\s+/),
);
/** In English, where the words above are known, and in other languages. */
const MOST_WORDS = { english: 1, other: 2 };
/** In scripts without spaces. */
const LETTERS_OF_WORD = 3;

/** Also a time that isn't sure, like "next Tuesday" on a Monday. */
export const namesTime = (question: TimeQuestion): boolean =>
  findTimes(signsOf(question)).some(({ isPast }) => !isPast);

/** Whether a text says little more than a time. A bare "8" counts too, and "10 minutes" if it may complete a wish. */
export function isMostlyTime(question: TimeQuestion): boolean {
  const signs = signsOf(question);
  const isAnswer = findTimes(signs, 0).some(
    ({ isPast, minutesFromNow }) => !isPast && (question.wish !== undefined || !minutesFromNow),
  );
  if (!isAnswer && !findTimes(signs).some(({ isPast }) => !isPast)) return false;
  const unknown = signs
    .filter(({ code }) => code === 'x' || code === 'Y')
    .flatMap(
      ({ from, to }) =>
        question.text
          .slice(from, to)
          .toLowerCase()
          .match(/[\p{L}\p{M}'’]+/gu) ?? [],
    )
    .filter((word) => !FILLERS.has(word.replace('’', "'")));
  const isUnseparated = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/u.test(question.text);
  const count = isUnseparated ? unknown.join('').length / LETTERS_OF_WORD : unknown.length;
  return count <= (question.language === 'en' ? MOST_WORDS.english : MOST_WORDS.other);
}
