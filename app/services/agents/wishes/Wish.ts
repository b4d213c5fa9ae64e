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
  /** It is done, or the model has called a server's tool instead, which may have done it. */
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

/** "Never mind", in English and the languages of the interface. Not "don't forget it". */
const GIVES_UP =
  /(?<!(?:don['’]t|n['’]|não|nie|не) ?)(?:\b(?:never ?mind|(?:forget|cancel|scrap|stop|drop) (?:it|about it|that)|changed my mind|leave it|no thanks?|don['’]t bother|olvídalo|déjalo|laisse tomber|oublie ça|deixa pra lá|esque[cç][ea] isso|niewa[żz]ne|zapomnij o tym|daj spokój|vergiss es|lass es|schon gut)(?!\p{L})|неважно|не надо|забудь об этом|передумал|bỏ qua đi|thôi khỏi|không cần nữa|もういい|やっぱりいい|やめておく|신경 쓰지 마|안 해도 돼|算了|不用了|别管了)/iu;

/** "Cancel that", which English patterns know. Not "my flight was cancelled". */
const CANCELS =
  /(?<!\p{L}|(?:no|não|nie|не) )(?:(?:cancel|anul|anúl|cancél)[ae](?:l[oa]s?| isso| eso| esto)?|annulez?(?: ça|-l[ea])?|storniere? (?:das|es|ihn)|anuluj|odwołaj|отмени(?:те)?|h(?:ủy|uỷ) (?:đi|nó))(?!\p{L})|(?:キャンセル|取り消)して|취소해|取消(?!了|的)/iu;

export const cancels = (text: string): boolean => CANCELS.test(text);
export const givesUp = (text: string): boolean => GIVES_UP.test(text) || cancels(text);
