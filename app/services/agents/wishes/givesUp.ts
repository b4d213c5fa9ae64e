/** "Never mind", in English and the languages of the interface. Not "don't forget it". */
const GIVES_UP =
  /(?<!(?:don['’]t|n['’]|não|nie|не) ?)(?:\b(?:never ?mind|nvm|(?:scratch that|(?:actually|wait|oh|no)\W+do(?:n['’]?t| not))(?=\W*$)|(?:forget|cancel|scrap|stop|drop) (?:it|about it|that)|changed my mind|leave it|no thanks?|don['’]t bother|olvídalo|déjalo|laisse tomber|oublie ça|deixa pra lá|esque[cç][ea] isso|niewa[żz]ne|zapomnij o tym|daj spokój|vergiss es|lass es|schon gut)(?!\p{L})|неважно|не надо|забудь об этом|передумал|bỏ qua đi|thôi khỏi|không cần nữa|もういい|やっぱりいい|やめておく|신경 쓰지 마|안 해도 돼|算了|不用了|别管了)/iu;

/** "Cancel that", which English patterns know. Not "my flight was cancelled". */
const CANCELS =
  /(?<!\p{L}|(?:no|não|nie|не) )(?:(?:cancel|anul|anúl|cancél)[ae](?:l[oa]s?| isso| eso| esto)?|annulez?(?: ça|-l[ea])?|storniere? (?:das|es|ihn)|anuluj|odwołaj|отмени(?:те)?|h(?:ủy|uỷ) (?:đi|nó))(?!\p{L})|(?:キャンセル|取り消)して|취소해|取消(?!了|的)/iu;

export const cancels = (text: string): boolean => CANCELS.test(text);
export const givesUp = (text: string): boolean => GIVES_UP.test(text) || cancels(text);
