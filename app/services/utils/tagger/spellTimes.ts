const HOURS = ['one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine', 'ten', 'eleven', 'twelve'];
const MINUTES: Record<string, string> = { fifteen: '15', thirty: '30', 'forty-five': '45', 'forty five': '45' };
const HOUR = `(\\d{1,2}|${HOURS.join('|')})`;
const DAY = '(?:today|tonight|tomorrow|(?:mon|tues|wednes|thurs|fri|satur|sun)day)';
const BEFORE = `\\b(alarm|wake me(?: up)?|${DAY}|at)(?: for| at| by)?`;
/** What may follow a time. Excludes "8 eggs". */
export const ENDS =
  "(?=\\s*(?:$|[,;!?\\n]|\\.(?!\\d)|(?:[ap]\\.?m|o'?clock|sharp|please|today|tonight|tomorrow|on|in the|at night|every|and|to|so|because|for)\\b))";

const CLOCK = '(?<![-:.\\d])((?:[1-9]|1[01])(?::\\d\\d)?)';
/** Before or after the full hour. Other numbers are rather scores and ranges: "3 to 2". */
const STEPS: Record<string, number> = { five: 5, ten: 10, twenty: 20, 'twenty-five': 25, 'twenty five': 25 };
const STEP = `(${Object.keys(STEPS).reverse().join('|')}|5|10|20|25)(?: minutes)?`;

const numberOf = (hour: string) => HOURS.indexOf(hour.toLowerCase()) + 1 || Number(hour);
const stepOf = (minutes: string) => STEPS[minutes.toLowerCase()] ?? Number(minutes);
const at = (word: string) => (word.toLowerCase() === 'at' ? word : `${word} at`);

/** Applied in this order. */
const FORMS: [pattern: RegExp, written: (...groups: string[]) => string][] = [
  [/(\w)-(hours?|hrs?|minutes?|mins?|seconds?|secs?)\b/gi, (count, unit) => `${count} ${unit}`],
  [/\b(?:an|one|1) hour and a half\b(?!-)/gi, () => '90 minutes'],
  [new RegExp(`\\b${HOUR} hours and a half\\b(?!-)`, 'gi'), (hours) => `${numberOf(hours) * 60 + 30} minutes`],
  [new RegExp(`\\b${HOUR} and a half hours\\b`, 'gi'), (hours) => `${numberOf(hours) * 60 + 30} minutes`],
  [new RegExp(`\\b${HOUR} and a half minutes\\b`, 'gi'), (minutes) => `${numberOf(minutes) * 60 + 30} seconds`],
  [/\bthree quarters of an hour\b/gi, () => '45 minutes'],
  [/\b(?:a )?quarter of an hour\b/gi, () => '15 minutes'],
  [/\b(\d+ hours?) (?:and )?(\d+)(?=\W*$)/gi, (hours, minutes) => `${hours} ${minutes} minutes`],
  [new RegExp(`\\bhalf[ -]past ${HOUR}\\b`, 'gi'), (hour) => `${numberOf(hour)}:30`],
  [new RegExp(`\\bquarter past ${HOUR}\\b`, 'gi'), (hour) => `${numberOf(hour)}:15`],
  [new RegExp(`\\bquarter to ${HOUR}\\b`, 'gi'), (hour) => `${numberOf(hour) - 1 || 12}:45`],
  [
    new RegExp(`\\b${STEP} past ${HOUR}\\b`, 'gi'),
    (minutes, hour) => `${numberOf(hour)}:${String(stepOf(minutes)).padStart(2, '0')}`,
  ],
  [
    new RegExp(`\\b(alarm|wake me(?: up)?|at)(?: for| at| by)? ${STEP} to ${HOUR}\\b`, 'gi'),
    (word, minutes, hour) => `${at(word)} ${numberOf(hour) - 1 || 12}:${60 - stepOf(minutes)}`,
  ],
  [
    new RegExp(`${BEFORE} ${HOUR}[. ](\\d\\d|${Object.keys(MINUTES).join('|')})${ENDS}`, 'gi'),
    (word, hour, minutes) => `${at(word)} ${numberOf(hour)}:${MINUTES[minutes.toLowerCase()] ?? minutes}`,
  ],
  [new RegExp(`${BEFORE} ${HOUR}${ENDS}`, 'gi'), (word, hour) => `${at(word)} ${numberOf(hour)}`],
  // The parser would take these for the morning.
  [new RegExp(`${CLOCK} in the evening\\b`, 'gi'), (time) => `${time} pm`],
  [/\b12 (?:at night|tonight)\b/gi, () => 'midnight'],
  [
    new RegExp(`${CLOCK}(?: on)? (this|${DAY}) (?:afternoon|evening|night)\\b`, 'gi'),
    (time, day) => `${time} pm ${day.toLowerCase() === 'this' ? 'today' : day}`,
  ],
];

/** Converts spoken English times into a form that the date parser understands: "half past seven" becomes "7:30". */
export const spellTimes = (text: string): string =>
  FORMS.reduce((result, [pattern, written]) => result.replace(pattern, (_, ...groups) => written(...groups)), text);
