/** The texts that begin, separate and end turns in a model's prompt format. */
export interface TurnMarks {
  stopString: string;
  inputPrefix: string;
  inputSuffix: string;
}

/** Positions in a start prompt. The text before the first turn is never removed. */
export interface Layout {
  turns: number[];
  /** Start of the last reply, or the end of the prompt if there is none. */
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

/** Whether the prompt contains a message of the user. */
export function holdsQuestion(prompt: string, systemPrompt: string, { inputPrefix }: TurnMarks): boolean {
  return find(prompt, inputPrefix, endOfSystemPrompt(prompt, systemPrompt)) >= 0;
}

/** Where a replaced reply ends and the next turn begins. The text's end if nothing follows the reply. */
export function endOfReply(text: string, marks: TurnMarks): number {
  const { stopString, inputPrefix, inputSuffix } = marks;
  const stop = find(text, stopString, 0);
  const ends = [stop < 0 ? -1 : stop + stopString.length, find(text, inputPrefix, 0), find(text, inputSuffix, 0)];
  return Math.min(text.length, ...ends.filter((end) => end >= 0));
}

/**
 * Finds the end of the system prompt. Its placeholders are already filled in the prompt, so only the text between them
 * can be compared.
 */
function endOfSystemPrompt(prompt: string, systemPrompt: string): number {
  let end = 0;
  for (const part of systemPrompt.split(/\{\{\w+\}\}/)) {
    const found = prompt.indexOf(part, end);
    if (found < 0) return end;
    end = found + part.length;
  }
  return end;
}

/** If a mark begins with the stop string, that part belongs to the previous turn. */
function startOfTurn(at: number, mark: string, { stopString }: TurnMarks): number {
  return mark.startsWith(stopString) ? at + stopString.length : at;
}

const find = (text: string, part: string, from: number) => (part ? text.indexOf(part, from) : -1);
