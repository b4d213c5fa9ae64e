import { isTimed } from './chooseTime.ts';
import { type FoundTime, findTimes } from './findTimes.ts';
import type { Sign } from './readSigns.ts';
import { signsOf, type TimeQuestion } from './readTime.ts';

/** Words that change nothing about a time, in all languages: "Hm, let's say at 8, please." */
const FILLERS = new Set(
  `a about actually also an and around at be better but can could course darling dear do fine for good great guess hm hmm honey how
  i i'd i'll in instead is it it's just let let's like love make maybe me my need nice no not of ok okay on perfect
  perhaps please pls rather ring said say set so sounds sure thank thanks that that's the then think this to too uh uhm um
  up wake want we well will works would wrong yeah yep yes you
  bien bueno como creo cariño está pues decir digamos gracias pon ponla ponlo ponme porfa quise sí siempre vale
  alors bon ça cœur disons euh ira je mets merci mettre mon oui pas pense voulais dire
  besten bitte danke daraus draus erst ich ja mach meinte nicht passt reicht sagen sondern vielleicht wir ändere
  acho amor bom digamos dizer então obrigada obrigado pode quis que ser sim
  bedzie będzie chyba dobrze dzieki dziekuje dziękuję dzięki gdzieś jak jeśli kochanie kurczę miałam miałem moze można może
  myśli myślę najlepiej najpóźniej niech poproszę powiedzmy sumie tak wolałabym wolałbym wolę wystarczy zwykle że
  а виду давай давайте да дорогая дорогой думаю если имел имела можно не скажем спасибо будет хм хорошо я
  bằng chắc cho chuyển cảm cơ dạ dời đi được đổi khi là lại muộn mọi nghĩ nhất nhầm như sang thay thành thôi vâng yêu ơn ạ ừ ừm
  고마워 그럼 네 돼 부탁해 부탁해요 시면 시요 음 응 정도 좋겠어 주세요 해 해요 해주세요 해줘`.split(/\s+/),
);
/**
 * The same in scripts without spaces, where the end of a known word may be left over. None may consist of others: it would
 * take long to find that a long text has another word.
 */
const JOINED_FILLERS =
  /^(?:お願い|します|して|し|ください|くれる|くれない|頼む|頼みます|遅くて|ありがとう|えっと|と思う|じゃあ?|はい|うん|いい|かな|す|だ|で|ね|よ|が|な|那|谢谢|可以|吗|好的|好|嗯|行|就|大概|大约|左右|差不多|我?想|亲爱)+$/;

const WORDS = /[\p{L}\p{M}'’]+/gu;

/** Also a time that isn't sure, like "next Tuesday" on a Monday. */
export const namesTime = (question: TimeQuestion): boolean =>
  findTimes(signsOf(question)).some(({ isPast }) => !isPast);

/** Whether a text says nothing but a time: the answer to "When?", or else the correction of what is set. */
export function isMostlyTime({ isAnswer, ...question }: TimeQuestion & { isAnswer: boolean }): boolean {
  const signs = signsOf(question);
  const codes = signs.map(({ code }) => code).join('');
  // "Two hours before" may answer "When?", but corrects nothing.
  const times = findTimes(signs, 0).filter(({ isPast, minutesBefore }) => !isPast || (isAnswer && minutesBefore));
  if (!isAnswer && times.some((time) => isCorrection(time, codes))) return true;
  // "Until tomorrow", "à demain", but not "no, until tomorrow".
  const isFarewell = /^[^CV]*[et]D[^CV]*$/.test(codes);
  // "Before 3" doesn't say when.
  const isVague = times.some(({ from }) => codes[from - 1] === 'b');
  const isMeant = isAnswer
    ? // "2 heures" answers "When?" too, but must be asked about.
      (times.length > 0 && !isVague) || signs.some(({ isUnclear }) => isUnclear)
    : times.some((time) => (isTimed(time) ? !time.isLength : time.days.length > 0 && !isFarewell)) ||
      /\bpm\b/i.test(question.text);
  // "I slept 8 hours" is no answer, and "See you at 8" corrects nothing.
  const isOther = ({ code, value }: Sign) =>
    (code === 'x' && !(value > 1)) || (code === 'K' && value === 1) || 'QY'.includes(code);
  const words = signs
    .filter(isOther)
    .flatMap(({ from, to }) => question.text.slice(from, to).toLowerCase().match(WORDS) ?? ['€']);
  return isMeant && words.every((word) => FILLERS.has(word.replace('’', "'")) || JOINED_FILLERS.test(word));
}

/** With more behind it: "No, 6:30, the traffic is awful", "7:30, the train is late". Not "At 8, I'm meeting my boss". */
function isCorrection({ clock, from, to }: FoundTime, codes: string): boolean {
  const before = codes.slice(codes.lastIndexOf(';', from) + 1, from);
  // "Lol no, make it 8", but not "the bus no 8".
  const isCorrected = before.includes('C') && !/[xYQ]/.test(before.replace(/^x(?=C[C,])/, ''));
  return clock !== undefined && (isCorrected || /^c,/.test(codes)) && ',;'.includes(codes[to] ?? ';');
}
