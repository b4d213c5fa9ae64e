import { type FoundTime, isPoint } from './findTimes.ts';
import type { Sign } from './readSigns.ts';

/** "I have to be at the airport #", where "#" is a time with its "at". Not "be up #", nor "the cake must be in the oven #". */
const BEING_SOMEWHERE = [
  /(?:(?:have|need|want|like|got|supposed) to|gotta|let's|\b(?:i|we) (?:must|should|can)) be (?:(?!up|awake)\S+ )?(?:(?:at|in|on(?= the)) (?!#|(?:(?:an?|the|my) )?(?:bed|oven|shower|feet|call|meeting))|(?:there|home|back) ?#)/,
  /(?:tengo que|tenemos que|debo|necesito|quiero) estar (?:\S+ )?(?:en (?!#|pie|(?:la )?cama)|all[íi] )/,
  /(?:dois|devons|veux|voudrais) [êe]tre (?:\S+ )?(?:[àa]|au|en|dans|chez) (?!#|lit)/,
  /(?:tenho (?:que|de)|temos (?:que|de)|preciso|devo|quero) estar (?:\S+ )?(?:n[oa]|em) (?!#|cama)/,
  /(?:musz[ęe]|musimy|mam|chc[ęe]) (?:\S+ )?by[ćc] (?:\S+ )?(?:na|we?|u) (?!#|nogach|[łl][óo][żz]ku)/,
  /(?:надо|нужно|хочу|я долж\S+) (?:\S+ )?быть (?:\S+ )?(?:во?|на|у) (?!#|ногах|кровати|постели)/,
  /(?:phải|cần) có mặt |phải ở (?!trong )/,
];
/** In these languages the verb stands behind the time. */
const BEING_SOMEWHERE_LAST = [
  /\b(?:am|im|beim?|(?:in|auf|an) de[rmn]|in) (?!Bett|Ofen)\S+ sein\b/,
  /に(?:いない|いなきゃ|いなけれ|着かない|着かなきゃ|着かなけれ)/,
  /에 (?:있어야|도착해야)/,
  /(?:要|必须)(?:在|到|赶到)(?!#)|得(?:在|赶到)(?!#)/,
];
const VEHICLES = [
  'train|flight|plane|bus|ferry|zug|flug|flieger|tren|vuelo|avi[óo]n|autob[úu]s|vol|avion|trem|comboio|voo|avi[ãa]o|[ôo]nibus',
  'poci[ąa]g|samolot|autobus|поезд|рейс|самол[её]т|автобус|(?:tàu|máy bay|chuyến bay)(?: của \\S+)?',
].join('|');
const LEAVE = [
  'leaves|departs|goes|takes off|is|fährt|geht|fliegt|sale|despega|es|part|d[ée]colle|est|sai|parte|decola|é',
  'odje[żz]d[żz]a|odlatuje|mam|уходит|отправляется|вылетает|улетает|chạy|khởi hành|cất cánh',
].join('|');
/** "The flight #", but not "get off the train #". */
const LEAVING = [
  /(?<!\p{L})(?:flight|flug|vuelo|vol|voo|рейс|chuyến bay(?: của \S+)?|catch (?:an?|the|my) (?:train|bus|ferry|plane)) ?#/u,
  /(?:電車|新幹線|飛行機|バス)[はが]#(?!に[着到])|#の飛行機/,
  /(?:기차|열차|비행기|버스)[가는] ?#(?!에 도착)/,
  /(?:火车|高铁|飞机|航班)#(?!到)|#的(?:火车|高铁|飞机|航班)/,
];
const oneOf = (patterns: readonly RegExp[]) => `(?:${patterns.map(({ source }) => source).join('|')})`;

/**
 * Somebody has to be somewhere at a time, or something leaves without them, in all languages: an alarm at that time would come
 * too late. "I have to get up # as I have to be at work" is about the getting up.
 */
const ENGAGEMENT = new RegExp(
  [
    `(?<!\\S.*#.*)${oneOf(BEING_SOMEWHERE)}`,
    `#.*${oneOf(BEING_SOMEWHERE_LAST)}`,
    `(?<!\\p{L})(?:${VEHICLES}) (?:${LEAVE}) ?#`,
    oneOf(LEAVING),
  ].join('|'),
  'iu',
);

const isHour = (time: FoundTime) => time.clock !== undefined || isPoint(time);
/** In signs. */
const LONGEST_PART = 20;

/** "I have to be at the airport at 5, set an alarm." `wish` is the place of the words that ask for it among the signs. */
export function markEngagements(times: readonly FoundTime[], signs: readonly Sign[], text: string, wish: number) {
  const codes = signs.map(({ code }) => code).join('');
  if (!/[KA]/.test(codes.charAt(wish))) return times;
  return times.map((time, index) => {
    const { from, to } = time;
    // "Set an alarm at 5 to be at the airport", but not "set an alarm, I have to be there at 5".
    if (!isHour(time) || (from > wish && /^[^,;ZY]*$/.test(codes.slice(wish, from)))) return time;
    // "9時の飛行機に乗るから6時に起こして" has no comma.
    const last = times.slice(0, index).findLast(isHour)?.to ?? 0;
    const next = times.slice(index + 1).find(isHour)?.from;
    const before = codes.slice(Math.max(last, from - LONGEST_PART), from).replace(/^.*[,;KAR]/, '');
    const behind = codes
      .slice(to, next)
      .replace(/[,;KAR].*$/, '')
      .slice(0, LONGEST_PART);
    const beforeAt = before.replace(/[aefoi]*$/, '');
    const start = from - before.length;
    const clause = [
      text.slice(signs[start]?.from, signs[start + beforeAt.length]?.from),
      text.slice(signs[to - 1]?.to, signs[to + behind.length]?.from),
    ];
    return { ...time, isEngagement: ENGAGEMENT.test(clause.join('#')) };
  });
}
