const HOURS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve'];
const MINUTES: Record<string, string> = { fifteen: '15', thirty: '30', 'forty-five': '45', 'forty five': '45' };
const HOUR = `(\\d{1,2}|${HOURS.join('|')})`;
const DAY = '(?:today|tonight|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day)';
const BEFORE = `\\b(alarm|wake me(?: up)?|${DAY}|at)(?: for| at| by)?`;
/** Not "8 eggs": behind a time stands nothing, or a word that goes on about the time or the wish. */
export const ENDS =
  "(?=\\s*(?:$|[,;!?\\n]|\\.(?!\\d)|(?:[ap]\\.?m|o'?clock|sharp|please|today|tonight|tomorrow|on|in the|at night|every|and|to|so|because|for)\\b))";

const numberOf = (hour: string) => HOURS.indexOf(hour.toLowerCase()) + 1 || Number(hour);
const at = (word: string) => (word.toLowerCase() === 'at' ? word : `${word} at`);

/** In their order. */
const FORMS: [pattern: RegExp, written: (...groups: string[]) => string][] = [
  [/(\w)-(hours?|hrs?|minutes?|mins?|seconds?|secs?)\b/gi, (count, unit) => `${count} ${unit}`],
  [/\b(?:an|one|1) hour and a half\b(?!-)/gi, () => '90 minutes'],
  [new RegExp(`\\b${HOUR} hours and a half\\b(?!-)`, 'gi'), (hours) => `${numberOf(hours) * 60 + 30} minutes`],
  [/\b(\d+ hours?) (?:and )?(\d+)(?=\W*$)/gi, (hours, minutes) => `${hours} ${minutes} minutes`],
  [new RegExp(`\\bhalf[ -]past ${HOUR}\\b`, 'gi'), (hour) => `${numberOf(hour)}:30`],
  [new RegExp(`\\bquarter past ${HOUR}\\b`, 'gi'), (hour) => `${numberOf(hour)}:15`],
  [new RegExp(`\\bquarter to ${HOUR}\\b`, 'gi'), (hour) => `${numberOf(hour) - 1 || 12}:45`],
  [
    new RegExp(`${BEFORE} ${HOUR}[. ](\\d\\d|${Object.keys(MINUTES).join('|')})${ENDS}`, 'gi'),
    (word, hour, minutes) => `${at(word)} ${numberOf(hour)}:${MINUTES[minutes.toLowerCase()] ?? minutes}`,
  ],
  [new RegExp(`${BEFORE} ${HOUR}${ENDS}`, 'gi'), (word, hour) => `${at(word)} ${numberOf(hour)}`],
];

/** English times as people say them, in the form that a parser of dates reads: "half past seven" becomes "7:30". */
export const spellTimes = (text: string): string =>
  FORMS.reduce((result, [pattern, written]) => result.replace(pattern, (_, ...groups) => written(...groups)), text);
