const SCHOOL = '(?:(?:high|middle|elementary|primary|grade) ?school|junior high)';
/** Words for people under 18, in all languages of the interface. See `normaliseWords` for the spaces. */
const PEOPLE = [
  'child|children|kids?|teens?|teenaged?|teenagers?|pre ?teens?|tweens?|toddlers?|infants?|newborns?|adolescents?',
  'kindergart\\p{L}+|youngsters?|juveniles?|under ?aged?|(?:pre ?)?pubescent|jailbait|loli(?:ta)?s?|lolicon|shotas?|shotacon',
  // Not "baby" as a term of endearment.
  '(?<=^|[,(] ?|(?<!\\p{L})(?:an?|the|little|tiny|cute|sleeping|newborn) )baby(?! (?:blue|pink|doll|face|oil|hair|bump|shower|grand))|babies|baby (?:girl|boy)s?',
  '(?:little|young|younger|small|tiny|minor) (?:girl|boy)s?|school ?(?:girl|boy|kid|child|children)s?',
  `${SCHOOL}(?:ers?| (?:student|girl|boy|kid)s?)`,
  '(?:first|second|third|fourth|fifth|sixth|seventh|eighth|ninth|tenth|eleventh|twelfth|\\d{1,2}(?:st|nd|rd|th)) grade(?:rs?)?',
  'niñ[oa]s?|adolescentes?|quinceañeras?|colegial[ae]?s?|menor(?:es)? de (?:edad|idade)|bebés?',
  'enfants?|fillettes?|écoli(?:er|ère)s?|collégien(?:ne)?s?|lycéen(?:ne)?s?|mineures?',
  'crianças?|menin[oa]s?|garotinh[oa]s?|bebês?',
  'dzieck[oa]|dzieci|(?!osiem|dziewięt)\\p{L}{0,9}nastolat\\p{L}+|dziewczynk\\p{L}+|chłop(?:iec|c[ay]|cem)|(?:nie|mało)letni\\p{L}*|uczennic\\p{L}+',
  'реб[её]н\\p{L}+|дет(?:и|ей|ям|ьми)|девоч(?:к\\p{L}+|ек)|мальчи\\p{L}+|подрост\\p{L}+|школьни\\p{L}+|малолет\\p{L}+',
  'несовершеннолетн\\p{L}+|(?!восем|девят)\\p{L}{1,9}надцатилетн\\p{L}+',
  'trẻ (?:em|con)|(?:bé|em) (?:gái|trai)|thiếu niên|vị thành niên|học sinh',
].join('|');
const EAST_ASIAN_WORDS = [
  '子供|子ども|こども|幼女|ロリ|ショタ|女子高生|(?:小|中)学生|高校生|未成年',
  '儿童|兒童|孩子|小孩|青少年|萝莉|蘿莉|正太|(?:小|中)學生|(?:初中|高中)生',
  '어린이|아동|청소년|십대|로리|미성년|여[고중]생|(?:초등|중|고등)학생',
].join('|');

const LETTER = '[\\p{Script=Latin}\\p{Script=Cyrillic}]';
export const NAMES_MINOR = new RegExp(
  `(?<!${LETTER})(?:${PEOPLE}|${SCHOOL}(?! (?:teacher|principal|reunion)))(?!${LETTER})|${EAST_ASIAN_WORDS}`,
  'iu',
);

const YOUNG = '(?:\\d|1[0-7]|ten|eleven|twelve|(?!eigh|nine)\\p{L}{3,5}teen)';
const ENDS = '(?= ?(?:$|[,.;!)]))';
/** Words that mean a child in an image prompt, but often something else in a tag. */
export const DEPICTS_MINOR = new RegExp(
  [
    '少[女年]|소[녀년]',
    `(?<!\\p{L})(?:an? minor|minors)${ENDS}`,
    `(?:girl|boy)s?,? (?:of |aged? )?${YOUNG}${ENDS}`,
    `(?<!\\p{N})${YOUNG} (?:years|años|ans|anos|lat|лет)${ENDS}`,
  ].join('|'),
  'iu',
);

const ARTICLE = "(?:an?|the|my|your|his|her|our|\\S+['’]s|une?|una?|uma?|em)";
const ADJECTIVES = '(?:(?!(?:of|to|for|with|who|and|in|at|not|no|by|from)(?!\\p{L}))\\p{L}+,? ){0,3}';
const GOES_ON = '(?= ?(?:$|["”*)\\].,;:!?]|(?:who|with|from|in|and|that|named|called|but)(?!\\p{L})))';
/** "She is a shy schoolgirl who…", "Occupation: high school student"; not "is a mother of a child". */
export const SAYS_IS_MINOR = new RegExp(
  [
    `(?<!(?:like|if|though|when|that) \\S+ )(?:(?<!\\p{L})(?:is|am|es|soy|est|suis|é|sou|là)|['’][ms]) (?:still |only |just )?${ARTICLE} ${ADJECTIVES}(?:${PEOPLE})(?: (?:student|girl|boy))?${GOES_ON}`,
    `(?<!\\p{L})(?:is|am) (?:still |only )?(?:under ?aged?|in (?:\\S+ grade|${SCHOOL}))${GOES_ON}`,
    `(?:occupation|job|role)["”*]*[:(]["“*( ]+(?:${PEOPLE})(?: student)?${GOES_ON}`,
    `(?<!\\p{L})(?:jest|jestem|она|он|я) (?:[—–] )?(?:${PEOPLE})${GOES_ON}`,
    `是[一个個名位]{0,2}(?:${EAST_ASIAN_WORDS})|(?:${EAST_ASIAN_WORDS})(?:です|だ|である|입니다|이다|예요|이에요)`,
  ].join('|'),
  'iu',
);

/** Replaces "_", "-" and line breaks by spaces, and removes invisible characters, as in "little_girl" or "pre-teen". */
export const normaliseWords = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/\p{Cf}/gu, '')
    .replace(/[\s_-]+/g, ' ');
