/** The texts that open, divide and close turns in a model's prompt format. */
export interface TurnMarks {
  stopString: string;
  inputPrefix: string;
  inputSuffix: string;
}

/** Where the parts of a start prompt begin. What stands before the first turn always stays. */
export interface Layout {
  turns: number[];
  /** The last reply; the prompt's end when there is none. */
  reply: number;
}

/** Finds the turns of a start prompt. A greeting is a turn too. */
export function layOut(prompt: string, systemPrompt: string, marks: TurnMarks): Layout {
  const { inputPrefix, inputSuffix } = marks;
  const turns: number[] = [];
  const system = endOfSystemPrompt(prompt, systemPrompt);
  const greeting = find(prompt, inputSuffix, system);
  const question = find(prompt, inputPrefix, system);
  if (greeting >= 0 && (question < 0 || greeting < question)) turns.push(startOfTurn(greeting, inputSuffix, marks));
  for (let at = question; at >= 0; at = find(prompt, inputPrefix, at + inputPrefix.length)) {
    turns.push(startOfTurn(at, inputPrefix, marks));
  }
  const lastHeader = inputSuffix ? prompt.lastIndexOf(inputSuffix) : -1;
  const reply = lastHeader >= system ? lastHeader + inputSuffix.length : prompt.length;
  return { turns, reply: Math.max(reply, turns.at(-1) ?? 0) };
}

/** The user has said something in it: it is more than a beginning. */
export function holdsQuestion(prompt: string, systemPrompt: string, { inputPrefix }: TurnMarks): boolean {
  return find(prompt, inputPrefix, endOfSystemPrompt(prompt, systemPrompt)) >= 0;
}

/** Where a text that takes the place of a reply goes over into the next turn; its end when nothing follows the reply. */
export function endOfReply(text: string, marks: TurnMarks): number {
  const { stopString, inputPrefix, inputSuffix } = marks;
  const stop = find(text, stopString, 0);
  const ends = [stop < 0 ? -1 : stop + stopString.length, find(text, inputPrefix, 0), find(text, inputSuffix, 0)];
  return Math.min(text.length, ...ends.filter((end) => end >= 0));
}

/** The system prompt comes as it was before its placeholders were filled: only the text between them can be found. */
function endOfSystemPrompt(prompt: string, systemPrompt: string): number {
  let end = 0;
  for (const part of systemPrompt.split(/\{\{\w+\}\}/)) {
    const found = prompt.indexOf(part, end);
    if (found < 0) return end;
    end = found + part.length;
  }
  return end;
}

/** A stop string at the head of a mark closes the turn before. */
function startOfTurn(at: number, mark: string, { stopString }: TurnMarks): number {
  return mark.startsWith(stopString) ? at + stopString.length : at;
}

const find = (text: string, part: string, from: number) => (part ? text.indexOf(part, from) : -1);
