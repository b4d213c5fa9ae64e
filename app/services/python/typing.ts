/** Replaces a part of the code by a text, and selects a part of the result. */
export interface Edit {
  from: number;
  to: number;
  text: string;
  selected: [start: number, end: number];
}

const STEP = 4;
const indentOf = (line: string) => /^[ \t]*/.exec(line)?.[0] ?? '';

/** The next line begins below the one before; one that ends with a colon opens a block. */
export function pressEnter(code: string, start: number, end: number): Edit {
  const line = code.slice(code.lastIndexOf('\n', start - 1) + 1, start);
  const text = `\n${indentOf(line)}${/:\s*$/.test(line) ? ' '.repeat(STEP) : ''}`;
  const caret = start + text.length;
  return { from: start, to: end, text, selected: [caret, caret] };
}

/**
 * Moves the selected lines in, or `back` again: null where none can go further. Without a selection it fills up to the
 * next step.
 */
export function pressTab(code: string, start: number, end: number, back: boolean): Edit | null {
  const from = code.lastIndexOf('\n', start - 1) + 1;
  if (start === end && !back) {
    const text = ' '.repeat(STEP - ((start - from) % STEP));
    return { from: start, to: end, text, selected: [start + text.length, start + text.length] };
  }
  // A selection that ends at the beginning of a line leaves that one out.
  const last = end > start && code[end - 1] === '\n' ? end - 1 : end;
  const next = code.indexOf('\n', last);
  const to = next < 0 ? code.length : next;
  const lines = code.slice(from, to).split('\n');
  const moved = lines.map((line) => (back ? line.replace(/^(\t| {1,4})/, '') : line && ' '.repeat(STEP) + line));
  const text = moved.join('\n');
  if (back && text.length === to - from) return null;
  const first = Math.max(start + (moved[0]?.length ?? 0) - (lines[0]?.length ?? 0), from);
  return { from, to, text, selected: [first, Math.max(end + text.length - (to - from), first)] };
}
