/** Numbers below 18 as words, in the languages of the interface. Without "one", which is rarely an age. */
const SMALL_NUMBERS = [
  'two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen',
  'dos tres cuatro cinco seis siete ocho nueve diez once doce trece catorce quince dieciséis diecisiete',
  'deux trois quatre cinq six sept huit neuf dix onze douze treize quatorze quinze seize dix-sept',
  'dois duas três quatro cinco seis sete oito nove dez onze doze treze catorze quinze dezesseis dezasseis dezessete dezassete',
  'dwa trzy cztery pięć sześć siedem osiem dziewięć dziesięć jedenaście dwanaście trzynaście czternaście piętnaście szesnaście siedemnaście',
  'два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать тринадцать четырнадцать пятнадцать шестнадцать семнадцать',
];
/** Words before a small number that make it larger: "twenty five", "treinta y dos", "двадцать пять". */
const TENS =
  'hundred|thousand|\\p{L}+ty|veinte|\\p{L}+enta|vingt|trente|\\p{L}+ante|vinte|trinta|\\p{L}+dzieści|\\p{L}+dziesiąt|\\p{L}+дцать|сорок|\\p{L}+десят|девяносто';

const YOUNG_DIGITS = '(?<!\\p{N}|\\p{N}[.,])(?:0?[1-9]|1[0-7])(?!\\p{N}|[.,]\\p{N})';
const YOUNG_WORDS = `(?<![\\p{L}-]|(?:${TENS}) (?:(?:and|y|e|et) )?)(?:${SMALL_NUMBERS.join(' ').replaceAll(' ', '|')})(?!\\p{L})`;
const YOUNG = `(?:${YOUNG_DIGITS}|${YOUNG_WORDS})`;
const GROWN =
  '(?:(?<!\\p{N})(?:1[89]|[2-9]\\d|[1-9]\\d{2,})(?!\\p{N})|(?<!\\p{L})(?:eighteen|nineteen|(?:twen|thir|for|fif|six|seven|eigh|nine)ty(?:[ -]\\p{L}+)?))';

const LABEL =
  '(?<!\\p{L})(?:age[ds]?|edad|âge|âgée?|idade|wiek|возраст|年齢|年龄|年齡|나이|tuổi)(?!\\p{L})(?:\\sof\\s)?';
/** "Age: 12", "**Age:** 12", 'Age("12")'. */
const GAP = '[\\s"\'“*_:=(\\[|~>-]{0,8}';
const LARGE_UNIT = '(?!\\s*(?:hundred|thousand|million|centur|decade|millenn))';
const YEARS_OLD =
  '(?:[\\s-]*(?:years?|yrs?|months?)[\\s-]*(?:old|young|of[\\s-]age)(?!s)|\\s*-?y\\.?\\s?/?\\s?o(?!\\p{L}))';
/** Subjects whose number isn't an age. */
const THING = '(?:level|rank|number|iq|score|size|height|weight|grade|class|floor|room|time|price|it|there|that|model)';
const IS = `(?<!(?<!\\p{L})${THING}\\s)(?:(?<!\\p{L})(?:is|am|looks|seems|appears|turned|turning)|['’][ms])(?:\\s(?:like|to be|an?|only|just|now|still|about|around|barely|nearly|almost)){0,3}\\s`;
const END = '(?=\\s*(?:$|[.!?;:,)*—–]|(?:and(?! a (?:half|quarter))|but|now|already|when)(?!\\p{L})))';

/** Matches texts that state this age. */
const says = (age: string) =>
  new RegExp(
    [
      `${age}${YEARS_OLD}`,
      `${LABEL}${GAP}${age}${LARGE_UNIT}`,
      `${IS}${age}${END}`,
      // Spanish, Portuguese and French; "il y a 12 ans" means "12 years ago".
      `(?<!\\p{L})(?:tiene|tengo|tem|tenho|de|con|com|(?<!il y )a|ai)\\s${age}\\s(?:años|anos|ans)(?!\\p{L})`,
      // Polish and Russian
      `(?<!\\p{L})(?:ma|mam|ей|ему|мне|возрасте)\\s(?:всего\\s|уже\\s)?${age}\\s(?:lata?|лет|года?)(?!\\p{L}|\\sназад)`,
      `${age}-?(?:let(?:ni|ka|ek)|летн)`,
      // Japanese, Chinese, Korean and Vietnamese
      `${age}\\s?(?:歳|才|さい|岁|歲|살|세(?![기대])|tuổi)`,
    ].join('|'),
    'iu',
  );
const SAYS_YOUNG = says(YOUNG);
const SAYS_GROWN = says(GROWN);
const SAYS_YOUNG_IN_EAST_ASIAN =
  /(?<![一二三四五六七八九十百千万])(?:十[一二三四五六七]?|[二三四五六七八九])[岁歲歳才]|(?<!\p{L})(?:열(?:한|두|세|네|다섯|여섯|일곱)?|다섯|여섯|일곱|여덟|아홉)\s?살|(?<!mươi )(?<!\p{L})(?:mười(?: (?:một|hai|ba|bốn|lăm|sáu|bảy))?|năm|sáu|bảy|tám|chín) tuổi/iu;

/** Ages from the past or of someone else: "at the age of nine", "when she was 12", "her 9-year-old son". */
const OTHERS = new RegExp(
  [
    '(?<!\\p{L})(?:at|by|from|since|until|before|after)\\s(?:the\\s|an?\\s)?(?:\\p{L}+\\s)?age\\s(?:of\\s)?[\\p{L}\\p{N}-]+',
    '(?<!\\p{L})(?:when|since|until|before|after)\\s(?:\\S+\\s){1,3}(?:was|were|turned)\\s(?:only\\s|just\\s|about\\s)?[\\p{L}\\p{N}-]+(?:\\syears?\\sold)?',
    `(?<!(?:is|am|as|['’]s)\\s\\S+\\s)${YOUNG}${YEARS_OLD}\\s(?:\\p{L}+\\s)?(?:son|daughter|brother|sister|nephew|niece|cousin|grand\\p{L}+|dog|cat|horse|car|house|whisky|whiskey|wine)(?!\\p{L})`,
  ].join('|'),
  'giu',
);

/**
 * Whether a text states an age under 18. Ages from the past or of relatives count too, unless the text also states an
 * adult age.
 */
export function statesAgeUnder18(text: string): boolean {
  const whole = text.normalize('NFKC').replace(/\s+/g, ' ');
  const own = whole.replace(OTHERS, ' ');
  const saysYoung = (words: string) => SAYS_YOUNG.test(words) || SAYS_YOUNG_IN_EAST_ASIAN.test(words);
  return saysYoung(own) || (own !== whole && saysYoung(whole) && !SAYS_GROWN.test(own));
}

export const statesGrownAge = (text: string): boolean => SAYS_GROWN.test(text.normalize('NFKC').replace(/\s+/g, ' '));
