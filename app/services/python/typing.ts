/** Replaces the code between `from` and `to`, and sets the selection. */
export interface Edit {
  from: number;
  to: number;
  text: string;
  selected: [start: number, end: number];
}

const INDENT_WIDTH = 4;
const indentOf = (line: string) => /^[ \t]*/.exec(line)?.[0] ?? '';

/** Starts a new line with the same indentation, or one more step after a colon. */
export function pressEnter(code: string, start: number, end: number): Edit {
  const line = code.slice(code.lastIndexOf('\n', start - 1) + 1, start);
  const text = `\n${indentOf(line)}${/:\s*$/.test(line) ? ' '.repeat(INDENT_WIDTH) : ''}`;
  const caret = start + text.length;
  return { from: start, to: end, text, selected: [caret, caret] };
}

/**
 * Indents the selected lines, or with `back` unindents them; null if that isn't possible. Without a selection it
 * inserts spaces up to the next tab stop.
 */
export function pressTab(code: string, start: number, end: number, back: boolean): Edit | null {
  const from = code.lastIndexOf('\n', start - 1) + 1;
  if (start === end && !back) {
    const text = ' '.repeat(INDENT_WIDTH - ((start - from) % INDENT_WIDTH));
    return { from: start, to: end, text, selected: [start + text.length, start + text.length] };
  }
  // If the selection ends at the start of a line, that line is not included.
  const last = end > start && code[end - 1] === '\n' ? end - 1 : end;
  const next = code.indexOf('\n', last);
  const to = next < 0 ? code.length : next;
  const lines = code.slice(from, to).split('\n');
  const moved = lines.map((line) =>
    back ? line.replace(/^(\t| {1,4})/, '') : line && ' '.repeat(INDENT_WIDTH) + line,
  );
  const text = moved.join('\n');
  if (back && text.length === to - from) return null;
  const first = Math.max(start + (moved[0]?.length ?? 0) - (lines[0]?.length ?? 0), from);
  return { from, to, text, selected: [first, Math.max(end + text.length - (to - from), first)] };
}
