import { findDay } from './days.ts';
import { type FoundTime, findTimes } from './findTimes.ts';
import { signsOf, type TimeQuestion } from './readTime.ts';

/** Words that change nothing about a time: "Hm, let's say at 8, please." */
const FILLERS = new Set(
  `a about actually an and around at be better but can could do fine for good great guess hm hmm how i i'd i'll in instead
  is it it's just let let's like make maybe me need nice no not of ok okay on perfect perhaps please pls rather ring said say
  set so sounds sure thank thanks that that's the then there think this to uh uhm um up wake want we well will works would
  wrong yeah yep yes you
  quise decir pon ponla ponlo ponme je mets mettre pas voulais dire ich meinte mach draus nicht sondern ändere quis dizer
  miałam miałem myśli а виду имел имела не я đổi thành 해줘 해주세요`.split(/\s+/),
);
/** In an answer to "When?": in English, where the words above are known, and in other languages. */
const MOST_WORDS = { english: 1, other: 2 };
/** In scripts without spaces. */
const LETTERS_OF_WORD = 3;

/** Also a time that isn't sure, like "next Tuesday" on a Monday. */
export const namesTime = (question: TimeQuestion): boolean =>
  findTimes(signsOf(question)).some(({ isPast }) => !isPast);

/** "Remind me at the end of the month." "At 9." Nobody knows the day, and it isn't today. */
export function leavesDayOpen({ text, wish = '', language, now = new Date() }: TimeQuestion): boolean {
  const isUnsure = ({ days, severalDays, isPast }: FoundTime) => {
    if (isPast || !days.length) return false;
    const isComing = findDay(days, now) !== undefined;
    return severalDays ? isComing : !isComing && !findDay(days, now, -1, -1);
  };
  const namesDay = ({ days, minutesFromNow }: FoundTime) => days.length > 0 || minutesFromNow !== undefined;
  return (
    findTimes(signsOf({ text: wish, language })).some(isUnsure) &&
    !findTimes(signsOf({ text, language }), 0).some(namesDay)
  );
}

/** Whether a text says little more than a time. A bare "8" counts too, and "10 minutes" if it may complete a wish. */
export function isMostlyTime(question: TimeQuestion): boolean {
  const signs = signsOf(question);
  const answers = findTimes(signs, 0).filter(
    ({ isPast, minutesFromNow }) => !isPast && (question.wish !== undefined || !minutesFromNow),
  );
  // "2 heures" answers "When?" too, but must be asked about.
  const isUnclear = question.wish !== undefined && signs.some((sign) => sign.isUnclear);
  const isNamed = findTimes(signs).some(({ isPast }) => !isPast);
  if (!answers.length && !isUnclear && !isNamed) return false;
  // "I slept 8 hours" is no answer, and "See you at 8" corrects nothing.
  const isStrict = question.wish === undefined || (!isNamed && answers.every(({ minutesFromNow }) => minutesFromNow));
  const unknown = signs
    .filter(({ code, value }) => (code === 'x' && !(value > 1)) || code === 'Y')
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
  return isStrict ? count < 1 : count <= (question.language === 'en' ? MOST_WORDS.english : MOST_WORDS.other);
}
