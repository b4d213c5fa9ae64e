/*
 * What the model says instead of writing the call that a wish needs. English comes first, then the languages of the interface.
 */

/** "Done! Anything else?" asks nothing that the wish needs. */
const CLAIMS = [
  /\b(?:done|ordered|all set|anything else|i(?:['’]ve| have|['’]ll| will| just)? (?:now |just )?(?:set|sent|saved|created|scheduled|added|made|written|noted)|(?:is|are|been) (?:now )?(?:set|sent|saved|created|scheduled|added))\b/i,
  /¡(?:listo|hecho)|(?:^|[.!] )(?:listo|hecho)\b|algo más|\bhe (?:puesto|programado|creado|guardado|añadido|enviado|anotado)\b/i,
  /c'est (?:fait|noté|réglé|commandé)|autre chose|\bj'ai (?:mis|réglé|programmé|créé|ajouté|enregistré|envoyé|noté)/i,
  /(?:^|[.!] )(?:pronto|feito)\b|mais alguma coisa|algo mais|\b(?:coloquei|defini|programei|criei|adicionei|salvei|enviei|anotei)\b/i,
  /gotowe|zrobione|coś jeszcze|czymś jeszcze|\b(?:ustawi|doda|zapisa|utworzy|wysła|nastawi)(?:łem|łam)|(?:ustawion|dodan|zapisan|utworzon|wysłan|nastawion)[yaeo]/i,
  /готово|сделано|что-(?:то|нибудь) ещ[её]|(?:установ|постав|добав)(?:ил|лен)|(?:созда|записа|отправ|запланирова)(?:л|н|ил|лен)/i,
  /xong|đã (?:được )?(?:đặt|hẹn|tạo|thêm|lưu|gửi|ghi|lên lịch)|(?:gì|nào) (?:khác|nữa) không/i,
  /(?:設定|セット|追加|登録|作成|保存|送信|予約)(?:いた)?(?:しました|してあります|しておきました|済み|完了)|(?:他|ほか)に(?:も|は)?(?:何か|なにか|ご)/,
  /(?:설정|추가|저장|등록|생성|전송|예약)(?:했|해 ?뒀|해 ?놨|해 ?드렸|되었|됐)|맞춰 ?(?:놨|뒀|드렸|놓았)|(?:더|다른) (?:필요|도와)/,
  /已(?:经)?(?:为您|为你|帮您|帮你)?(?:设|定|创建|添加|保存|发送|记)|(?:设|定|加|记|存|发|弄)好了|还(?:有|需要)(?:什么|其他|别的)/,
];

/** "I'll wake you!" "Alarm set!" Behind "Shall I" it would be a question. */
const PROMISES = [
  /\b(?:i(?:['’]?ll| will|['’]m going to|['’]m gonna|['’]?ve got)|we(?:['’]ll| will)) (?:\w+ )?(?:wake|remind|ring|call|nudge|get you up)\b|\byou(?:['’]ll| will) be (?:woken|reminded)\b|\b(?:i['’](?:ve|ll|m)|i (?:have|will)|let me) (?:\w+ )?(?:set(?:ting)?|add(?:ed)?|scheduled?|created?) (?:\w+ ){0,3}(?:alarm|timer|reminder|another one)\b|\b(?:alarm|timer|reminder)s? (?:(?:for|at) [^.!?]{1,20} )?(?:is |are |ha(?:s|ve) been )?(?:now )?(?:set|added|scheduled)\b/i,
  /\b(?:te|le) (?:despertaré|despierto|recordaré|recuerdo|avisaré|aviso|llamaré)(?!\p{L})|\bvoy a (?:despertar|recordar|avisar)(?:te|le)\b/iu,
  /\bje (?:te|vous) (?:réveille|rappelle|préviens|préviendr|appelle)|\bje vais (?:te|vous) (?:réveiller|rappeler|prévenir)/i,
  /\b(?:te|você|lhe) (?:acord|lembr|avis|cham)(?:o|arei|ar)\b|\bvou (?:te |lhe )?(?:acordar|lembrar|avisar|chamar)/i,
  /(?:obudz|zbudz|przypomn|zadzwoni)ę/i,
  /разбужу|напомню|позову/i,
  /(?:sẽ|để (?:mình|tôi|em|anh)) (?:đánh thức|gọi|nhắc|báo)/i,
  /起こし(?:ます|てあげ|に行)|起こす[ねよ]|(?:お知らせ|リマインド)(?:し|いたし)ます/,
  /(?:깨워|알려|불러) ?(?:줄|드릴|드리겠|주겠)|깨울게/,
  /(?:会|就|来|去)(?:准时|按时)?(?:叫|喊|提醒)(?:醒)?(?:你|您)/,
];

const statementsIn = (reply: string): string[] =>
  reply.split(/(?<=[.!?。！？؟\n])/).filter((sentence) => !/[?？؟]$/.test(sentence));

const has = (patterns: readonly RegExp[], text: string): boolean => patterns.some((pattern) => pattern.test(text));

/** The sentences in which the model promises to wake or remind the user. */
export const promisesIn = (reply: string): string[] =>
  statementsIn(reply).filter((sentence) => has(PROMISES, sentence));

export const claimsDone = (reply: string): boolean => has(CLAIMS, reply) || promisesIn(reply).length > 0;

/** "Sorry, I can't set alarms." Not "I can't wait to see you!" */
const REFUSALS = [
  /(?<!\byou )\b(?:can(?:['’]?t|not| not)|couldn['’]t|won['’]t|will not)\b(?! (?:wait|believe|forget|let|have|help|get|stop|be|leave)\b)|\b(?:unable|not able|impossible)\b|\b(?:don['’]?t|do not|have no|lack)(?: \w+){0,2} (?:access|ability|abilities|way|capability|tools?)\b|(?:\bnot|n['’]t|\bnothing)(?: \w+){0,2} (?:possible|set|done)\b|\bnot something i can\b|\bbeyond my\b|\balarm yourself\b/i,
  /\bno (?:puedo|podré|podría|soy capaz|estoy (?:program|en condiciones)|tengo (?:acceso|forma|manera|la )|(?:me )?es posible|(?:se ha|está|he) (?:puest|program|configur|hech))(?! ?(?:esperar|creer|dejar de|evitar))|imposible|incapaz/i,
  /\bje (?:ne )?(?:peux|pourrai|saurais)(?: \w+)? pas (?!attendre)|\bje (?:ne )?suis pas (?:en |capable|program)|\bje n['’]ai pas (?:accès|la |encore )|pas pouvoir|pas (?:encore )?(?:réglée?|mise?|programmée?)(?!\p{L})|impossible|incapable/iu,
  /\bnão (?:posso|consigo|poderei|sou capaz|tenho (?:acesso|como|a )|é possível|(?:foi|está) (?:defini|program|configur|feit)|configurei|programei|defini)(?! ?(?:esperar|acreditar|deixar de))|impossível|incapaz/i,
  /nie (?:mogę|mogłabym|mógłbym|potrafię|umiem|jestem w stanie|mam (?:dostępu|możliwości|jak)|da się|został|ustawi)(?! ?(?:się doczekać|uwierzyć))|niemożliwe/i,
  /не (?:могу|смогу|умею|способ|в состоянии|получ|был|установ|постав)(?!\p{L}* (?:дождаться|поверить))|нет (?:доступа|возможности)|невозможно/iu,
  /không (?:thể(?! (?:chờ|đợi|tin))|có (?:khả năng|quyền|chức năng)|(?:đặt|làm|hỗ trợ) được|hỗ trợ)|chưa (?:được )?(?:đặt|làm)/i,
  /(?:でき|出来|起こせ|鳴らせ)(?:ない|ません|ず)|かねます|(?:設定|セット)(?:は|が)?(?:していない|していません|されていません)|機能[がは]な|機能[がは]ありません|不可能|無理(?![しせ])/,
  /(?:할|맞출|깨울|알릴|줄|드릴) ?수(?:는|가)? ?없|못 ?(?:해|하|맞|깨)|불가능|기능[이은]? 없|(?:설정|지원)(?:하지|되지) 않/,
  /(?:无法|没法|没(?:有)?办法|做不到|没有(?:权限|能力|功能)|不支持|不会(?:设|定))|不能(?:帮|为|替|给|设|定|直接)|还没(?:有)?(?:设|定)/,
];

export const refuses = (reply: string): boolean => has(REFUSALS, reply);

/** Polite Japanese asks without a question mark: "何時にしましょうか。" */
export const asksUser = (reply: string): boolean =>
  /[?？؟]|(?:です|ます|しょう|せん)か(?:。|\s*$)/m.test(reply) && !claimsDone(reply);
