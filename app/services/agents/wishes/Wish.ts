import type { MeantTime, Said } from '../../utils/tagger/time/readTime.ts';
import type { Agent } from '../Agent.ts';
import type { TypedFields } from '../tools/typedFields.ts';

/** What the user has asked an agent for, until it is done. */
export interface Wish {
  agent: Agent;
  /** The user's words, over several messages. */
  words: string;
  /** The day or time that they mean, which the model's call doesn't contain. */
  time: MeantTime | null;
  /** The message asks for something else too, which no agent does. */
  hasMore: boolean;
  /** The messages among them that may say when. By default it's all the words. */
  said?: readonly Said[];
  /** How many more messages of the user it waits for. */
  patience: number;
  /** What it was while its time was missing. Its time may be named again until its tool has run. */
  earlier?: Wish;
  /** The model is to call a tool. Without it, the time is missing. */
  call?: AwaitedCall;
}

export interface AwaitedCall {
  toolId: string;
  /** Index of the tool in the agent; equals the number of tools if the reply starts another agent. */
  toolIndex: number;
  /** The model has been told that nothing is done yet. */
  isReminded: boolean;
  /** It has asked the user something first. */
  hasAsked: boolean;
  /** It has called a server's tool instead, which may have done it. */
  mayBeDone?: boolean;
  typed?: TypedFields;
}

export const newCall = (toolId: string, toolIndex: number, typed?: TypedFields): AwaitedCall => ({
  toolId,
  toolIndex,
  typed,
  isReminded: false,
  hasAsked: false,
});

/** In messages of the user. */
export const PATIENCE = 5;

/** "Done! Anything else?" asks nothing that the wish needs. */
const CLAIMS = [
  /\b(?:done|all set|anything else|i(?:['’]ve| have|['’]ll| will| just)? (?:now |just )?(?:set|sent|saved|created|scheduled|added|made|written|noted)|(?:is|are|been) (?:now )?(?:set|sent|saved|created|scheduled|added))\b/i,
  // The same in the languages of the interface.
  /¡(?:listo|hecho)|(?:^|[.!] )(?:listo|hecho)\b|algo más|\bhe (?:puesto|programado|creado|guardado|añadido|enviado|anotado)\b/i,
  /c'est (?:fait|noté|réglé)|autre chose|\bj'ai (?:mis|réglé|programmé|créé|ajouté|enregistré|envoyé|noté)/i,
  /(?:^|[.!] )(?:pronto|feito)\b|mais alguma coisa|algo mais|\b(?:coloquei|defini|programei|criei|adicionei|salvei|enviei|anotei)\b/i,
  /gotowe|zrobione|coś jeszcze|czymś jeszcze|\b(?:ustawi|doda|zapisa|utworzy|wysła|nastawi)(?:łem|łam)|(?:ustawion|dodan|zapisan|utworzon|wysłan|nastawion)[yaeo]/i,
  /готово|сделано|что-(?:то|нибудь) ещ[её]|(?:установ|постав|добав)(?:ил|лен)|(?:созда|записа|отправ|запланирова)(?:л|н|ил|лен)/i,
  /xong|đã (?:được )?(?:đặt|hẹn|tạo|thêm|lưu|gửi|ghi|lên lịch)|(?:gì|nào) (?:khác|nữa) không/i,
  /(?:設定|セット|追加|登録|作成|保存|送信|予約)(?:いた)?(?:しました|してあります|しておきました|済み|完了)|(?:他|ほか)に(?:も|は)?(?:何か|なにか|ご)/,
  /(?:설정|추가|저장|등록|생성|전송|예약)(?:했|해 ?뒀|해 ?놨|해 ?드렸|되었|됐)|맞춰 ?(?:놨|뒀|드렸|놓았)|(?:더|다른) (?:필요|도와)/,
  /已(?:经)?(?:为您|为你|帮您|帮你)?(?:设|定|创建|添加|保存|发送|记)|(?:设|定|加|记|存|发|弄)好了|还(?:有|需要)(?:什么|其他|别的)/,
];

export const claimsDone = (reply: string): boolean => CLAIMS.some((claim) => claim.test(reply));

export const asksUser = (reply: string): boolean => /[?？؟]/.test(reply) && !claimsDone(reply);

/** "Never mind", in English and the languages of the interface. Not "don't forget it". */
const GIVES_UP =
  /(?<!(?:don['’]t|n['’]|não|nie|не) ?)(?:\b(?:never ?mind|(?:forget|cancel|scrap|stop|drop) (?:it|about it|that)|changed my mind|leave it|no thanks?|don['’]t bother|olvídalo|déjalo|laisse tomber|oublie ça|deixa pra lá|esque[cç][ea] isso|niewa[żz]ne|zapomnij o tym|daj spokój|vergiss es|lass es|schon gut)(?!\p{L})|неважно|не надо|забудь об этом|передумал|bỏ qua đi|thôi khỏi|không cần nữa|もういい|やっぱりいい|やめておく|신경 쓰지 마|안 해도 돼|算了|不用了|别管了)/iu;

/** "Cancel that", which English patterns know. Not "my flight was cancelled". */
const CANCELS =
  /(?<!\p{L}|(?:no|não|nie|не) )(?:(?:cancel|anul|anúl|cancél)[ae](?:l[oa]s?| isso| eso| esto)?|annulez?(?: ça|-l[ea])?|storniere? (?:das|es|ihn)|anuluj|odwołaj|отмени(?:те)?|h(?:ủy|uỷ) (?:đi|nó))(?!\p{L})|(?:キャンセル|取り消)して|취소해|取消(?!了|的)/iu;

export const cancels = (text: string): boolean => CANCELS.test(text);
export const givesUp = (text: string): boolean => GIVES_UP.test(text) || cancels(text);
