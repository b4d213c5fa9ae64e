// One row for each language: Spanish, French, Portuguese, Polish, Russian, Vietnamese, Korean.

/** Numbers from 18 on. */
const LARGE = [
  'dieciocho|diecinueve|veint\\p{L}+|(?:treinta|\\p{L}+enta)(?: y \\p{L}+)?',
  'dix (?:huit|neuf)|(?:vingt|trente|\\p{L}+ante|quatre vingts?)(?: (?:et )?\\p{L}+)?',
  'dezoito|deza?nove|(?:vinte|trinta|\\p{L}+enta)(?: e \\p{L}+)?',
  '(?:osiem|dziewięt)na(?:ście|sto)|\\p{L}+dzie(?:ścia?|siąt|sto|sięcio)(?: \\p{L}+|\\p{L}*o)?',
  '(?:восем|девят)надцат[ьи]|(?:\\p{L}*(?<!на)дцат[ьи]|\\p{L}+десяти?|сорока?|девяносто)(?: ?\\p{L}+?)?',
  '\\p{L}+ mươi(?: \\p{L}+)?|mười (?:tám|chín)',
  '(?:스물|서른|마흔|쉰|예순|일흔|여든)(?:한|두|세|네|다섯|여섯|일곱|여덟|아홉)?|스무|열(?:여덟|아홉)',
];
const SMALL = [
  'un|dos|tres|cuatro|cinco|seis|siete|ocho|nueve|diez|once|doce|trece|catorce|quince|dieciséis|diecisiete',
  'deux|trois|quatre|cinq|six|sept|huit|neuf|dix|onze|douze|treize|quatorze|quinze|seize|dix sept',
  'dois|duas|três|quatro|sete|oito|nove|dez|doze|treze|quatorze|dez[ae]sseis|dez[ae]ssete',
  'dwa|dwu|trzy|cztery|cztero|(?:pię|sześ|dziewię|dziesię)(?:ć|cio|ciu)|siedem|siedmi[ou]|osiem|ośmi[ou]|\\p{L}+na(?:ście|sto|stu)',
  'дв[ау]х?|тр[иё]х?|четыр[её]х?|(?:пят|шест|сем|восьм?|восем|девят|десят|\\p{L}+надцат)[ьи]',
  'mười(?: (?:một|hai|ba|bốn|lăm|sáu|bảy))?|hai|ba|bốn|năm|sáu|bảy|tám|chín',
  '열(?:한|두|세|네|다섯|여섯|일곱)?|한|두|세|네|다섯|여섯|일곱|여덟|아홉',
];
/** Needed after these words: "six" and "once" mean something else in English. */
const YEARS = '(?= ?(?:años|ans|anos|lat|let|лет|год|tuổi|살))';

const UNIT = '(?:one|two|three|four|five|six|seven|eight|nine)';
const TENS = '(?:twen|thir|for|fif|six|seven|eigh|nine)';
const LARGE_IN_ENGLISH = [
  `(?:\\p{L}+ |(?<!\\d)\\d{1,9} ?)?(?:hundred|thousand|million)s?(?: (?:and )?${UNIT})?`,
  `eighteen|nineteen|${TENS}ty(?: ${UNIT})?`,
].join('|');
const SMALL_IN_ENGLISH =
  'one(?= year)|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|(?:thir|four|fif|six|seven)teen';
const LARGE_IN_CHINESE = '[二三四五六七八九]十[一二三四五六七八九]?|十[八九]|\\p{L}?[百千万]';
const SMALL_IN_CHINESE = '十[一二三四五六七]?|[一二两三四五六七八九]';

/** No number has longer words. Without the limit, one endless word would take minutes. */
const inWords = (pattern: string) =>
  pattern.replaceAll('\\p{L}+', '\\p{L}{1,20}').replaceAll('\\p{L}*', '\\p{L}{0,20}');

const numbers = (english: string, others: string[], chinese: string) =>
  new RegExp(
    inWords(
      `(?<!\\p{L})(?:(?:${english})(?!\\p{L})|(?:${others.join('|')})${YEARS})|(?:${chinese})(?=多?[岁歲歳才代])`,
    ),
    'giu',
  );
const IS_LARGE = numbers(LARGE_IN_ENGLISH, LARGE, LARGE_IN_CHINESE);
const IS_SMALL = numbers(SMALL_IN_ENGLISH, SMALL, SMALL_IN_CHINESE);
const IS_DECADE = new RegExp(`(?<!\\p{L})${TENS}ties(?!\\p{L})`, 'giu');

/** Replaces numbers in words: all from 18 on by "30", smaller ones by "9". Only that difference matters for an age. */
export const withDigits = (sentence: string): string =>
  sentence.replace(IS_DECADE, '30s').replace(IS_LARGE, '30').replace(IS_SMALL, '9');
