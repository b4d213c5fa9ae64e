import type { ModelTokenizer } from './ModelTokenizer.ts';
import { endOfReply, type TurnMarks } from './promptLayout.ts';
import type { Transcript } from './Transcript.ts';

/** Writes a text from the app into the transcript, up to the point where the model goes on. */
export function takeInput(
  transcript: Transcript,
  tokenizer: ModelTokenizer,
  marks: TurnMarks,
  text: string,
  isRegeneration: boolean,
): void {
  const add = (part: string) => transcript.add(tokenizer.tokens(part, transcript.tokens.at(-1)));
  const addTurn = (part: string) => transcript.addTurn(tokenizer.tokens(part, transcript.tokens.at(-1)));
  const { stopString, inputSuffix } = marks;

  const closing = tokenizer.closing(transcript.tokens, stopString);

  if (isRegeneration) {
    // Nobody has said anything yet: the reply needs its header first.
    if (!transcript.hasTurns) addTurn(closing ? withoutStart(inputSuffix, stopString) : inputSuffix);
    transcript.dropReply();
    if (!inputSuffix || !text.startsWith(inputSuffix)) {
      add(text);
      return;
    }
    // Another reply and a new turn. The header that opens this text is there already.
    const rest = text.slice(inputSuffix.length);
    const end = endOfReply(rest, marks);
    add(rest.slice(0, end));
    if (end < rest.length) addTurn(rest.slice(end));
  } else if (text) {
    const isFormatted = text.endsWith(inputSuffix);
    if (isFormatted && !closing && !closesTurn(text, stopString)) add(stopString);
    addTurn(isFormatted && closing ? withoutStart(text, stopString) : text);
  } else if (closing) {
    // The reply goes on where its text ended.
    transcript.dropLast(closing.count);
    add(closing.rest);
  }
}

/** In the Harmony format a turn in the middle of a chat ends otherwise than the reply that the model just wrote. */
const closesTurn = (text: string, stopString: string) => text.startsWith(stopString) || text.startsWith('<|end|>');

const withoutStart = (text: string, start: string) => (text.startsWith(start) ? text.slice(start.length) : text);
