import type { ReplyMode } from '../../ports/chatLoop.ts';
import type { ModelTokenizer } from './ModelTokenizer.ts';
import { endOfReply, type TurnMarks } from './promptLayout.ts';
import type { Transcript } from './Transcript.ts';

/** Adds a text from the app to the transcript, up to the start of the reply. */
export function takeInput(
  transcript: Transcript,
  tokenizer: ModelTokenizer,
  marks: TurnMarks,
  text: string,
  mode: ReplyMode | null,
): void {
  const add = (part: string) => transcript.add(tokenizer.tokens(part, transcript.tokens.at(-1)));
  const addTurn = (part: string) => transcript.addTurn(tokenizer.tokens(part, transcript.tokens.at(-1)));
  const { stopString, inputSuffix } = marks;

  const closing = tokenizer.closing(transcript.tokens, stopString);

  if (mode) {
    // The first turn of the chat needs the reply's header first.
    if (!transcript.hasTurns) addTurn(closing ? withoutStart(inputSuffix, stopString) : inputSuffix);
    transcript.dropReply();
    if (mode === 'ASK_MORE') {
      const header = tokenizer.closing(transcript.tokens, inputSuffix);
      transcript.dropLast(header?.count ?? 0);
      transcript.continueTurn(tokenizer.tokens((header?.rest ?? '') + text, transcript.tokens.at(-1)));
      return;
    }
    if (!inputSuffix || !text.startsWith(inputSuffix)) {
      add(text);
      return;
    }
    // The text replaces the reply and begins a new turn. The transcript already contains the header at the start of the
    // text.
    const rest = text.slice(inputSuffix.length);
    const end = endOfReply(rest, marks);
    add(rest.slice(0, end));
    if (end < rest.length) addTurn(rest.slice(end));
  } else if (text) {
    const isFormatted = text.endsWith(inputSuffix);
    if (isFormatted && !closing && !closesTurn(text, stopString)) add(stopString);
    addTurn(isFormatted && closing ? withoutStart(text, stopString) : text);
  } else if (closing) {
    // The text continues the last reply.
    transcript.dropLast(closing.count);
    add(closing.rest);
  }
}

/** In the Harmony format, older turns end with another mark than the reply that was just written. */
const closesTurn = (text: string, stopString: string) => text.startsWith(stopString) || text.startsWith('<|end|>');

const withoutStart = (text: string, start: string) => (text.startsWith(start) ? text.slice(start.length) : text);
