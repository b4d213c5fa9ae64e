// A reply arrives in pieces that can end anywhere, for example inside **bold text**, a table header or a formula. To
// avoid flickering, these functions close open marks, and hide marks that have no meaning yet.

/**
 * The last line has only a mark, such as "-", "3.", "##", "|" or "``". Without text it would be a line or a heading.
 */
const MARK_WITHOUT_TEXT = /(^|\n)[ \t>]*(?:[-*+_=]+|#{1,6}|\d{1,3}[.)]?|>|`{1,2}|~{1,2}|\||\$|\\)[ \t]*$/;

/** Of a longer paragraph, only the end is completed: each piece of the reply costs the time for that. */
const LONGEST_RUN = 5000;

export function completeGrowing(text: string): string {
  const grown = text.trimEnd();
  const { closedAt, open } = readFences(grown);
  if (open?.code) return grown.replace(/\n[ \t]*(?:`{1,2}|~{1,2})$/, '');
  const kept = grown.slice(0, open?.at).replace(MARK_WITHOUT_TEXT, '$1').trimEnd();
  const table = completeTable(kept);
  if (table !== kept) return table;
  const far = Math.max(kept.length - LONGEST_RUN, 0);
  // From the start of a line: in the middle of *emphasis* its end would look like a beginning.
  const start = Math.max(lastRun(kept), Math.min(closedAt, kept.length), far && (kept.indexOf('\n', far) + 1 || far));
  return (kept.slice(0, start) + closeInline(kept.slice(start))).replace(MARK_WITHOUT_TEXT, '$1');
}

interface Fences {
  /** End of the last complete block of code or formula. */
  closedAt: number;
  /** The block that is still being written. */
  open?: { at: number; code: boolean };
}

/** Finds code and formulas that start on their own line. */
function readFences(text: string): Fences {
  const starts = /(?:^|\n)[ \t>]*(`{3,}|~{3,}|\$\$|\\\[)/g;
  let closedAt = 0;
  for (let found = starts.exec(text); found; found = starts.exec(text)) {
    const mark = found[1] as string;
    const end = fenceEnd(mark);
    end.lastIndex = starts.lastIndex;
    const closing = end.exec(text);
    if (!closing) return { closedAt, open: { at: found.index, code: /[`~]/.test(mark) } };
    closedAt = closing.index + closing[0].length;
    starts.lastIndex = closedAt;
  }
  return { closedAt };
}

function fenceEnd(mark: string): RegExp {
  if (mark === '$$') return /\$\$/g;
  if (mark === '\\[') return /\\\]/g;
  return new RegExp(`\\n[ \\t>]*${mark[0]}{${mark.length},}[\`~]*[ \\t]*(?=\\n|$)`, 'g');
}

/** Adds the line of dashes to a table header, so that it is a table from the start. */
function completeTable(text: string): string {
  const lines = text.split('\n');
  const isRow = (line: string | undefined) => line?.trimStart().startsWith('|') ?? false;
  const isRule = (line: string) => /^[\s|:-]*[|:-][\s|:-]*$/.test(line);
  const rule = isRule(lines.at(-1) ?? '') ? 1 : 0;
  const head = lines.at(-1 - rule);
  if (!head || !isRow(head) || isRow(lines.at(-2 - rule))) return text;
  const columns = head
    .trim()
    .replace(/^\||\|$/g, '')
    .split(/(?<!\\)\|/).length;
  const before = lines.slice(0, lines.length - 1 - rule);
  return [...before, closeInline(head.trimEnd()).replace(/(?<!\|)$/, '|'), `|${'---|'.repeat(columns)}`].join('\n');
}

/** Start of the last paragraph, list item or table row. Inline marks can't start earlier. */
function lastRun(text: string): number {
  const starts = /(?:^|\n)[ \t>]*(?:\n|(?:[-*+]|\d{1,9}[.)]|#{1,6}|\|)[ \t]+)/g;
  let at = 0;
  for (const found of text.matchAll(starts)) at = found.index + found[0].length;
  return at;
}

interface OpenMark {
  mark: string;
  end: number;
}

/** Closes open inline marks at the end of a text. */
export function closeInline(text: string): string {
  const open: OpenMark[] = [];
  let at = 0;
  while (at < text.length) {
    const rest = text.slice(at);
    const formula = /^(?:\$\$|\\\[|\\\()/.exec(rest)?.[0];
    if (formula) {
      const close = { $$: '$$', '\\[': '\\]', '\\(': '\\)' }[formula] as string;
      const end = text.indexOf(close, at + 2);
      if (end < 0) return closeMarks(text.slice(0, at), open);
      at = end + close.length;
    } else if (rest.startsWith('\\')) {
      if (rest.length === 1) return closeMarks(text.slice(0, at), open);
      at += 2;
    } else if (rest.startsWith('`')) {
      const mark = /^`+/.exec(rest)?.[0] as string;
      const end = text.indexOf(mark, at + mark.length);
      if (end < 0) {
        const code = rest.slice(mark.length);
        return code.trim() ? text + mark : closeMarks(text.slice(0, at), open);
      }
      at = end + mark.length;
    } else if (rest.startsWith('$')) {
      const end = /^\$(?!\s)(?:\\.|[^$\n\\])+?(?<!\s)\$(?!\d)/.exec(rest)?.[0].length;
      if (!end && isFormulaBegun(rest.slice(1))) return closeMarks(text.slice(0, at), open);
      at += end ?? 1;
    } else if (/^!?\[/.test(rest)) {
      const link = /^!?\[([^[\]\n]*)\]\([^)\n]*$/.exec(rest);
      if (link) return closeMarks(text.slice(0, at) + link[1], open);
      at += 1;
    } else if (/^[*_~]/.test(rest)) {
      const run = /^(.)\1*/.exec(rest)?.[0] as string;
      const left = readMarks(text, at, run, open);
      // The text ends with half of a closing mark, or with an opening mark.
      if (left && run === rest) return closeMarks(text.slice(0, -left.length), open);
      at += run.length;
    } else {
      at += /^[^\\`$![*_~]+|^./s.exec(rest)?.[0].length ?? 1;
    }
  }
  return closeMarks(text, open);
}

/** "$x^2 +" starts a formula; "$HOME is" and "$5" don't. */
const isFormulaBegun = (rest: string) => /^(?![\s\d])[^\n]*$/.test(rest) && !/(?:^|[^\\a-z])[a-z]{3}/i.test(rest);

/** An asterisk between two digits means multiplication. */
export const isTimes = (before = '', after = '') => /\d$/.test(before) && /^\d/.test(after);

/** Handles a run of asterisks, underscores or tildes as closing or opening marks. Returns the rest. */
function readMarks(text: string, at: number, run: string, open: OpenMark[]): string {
  const [before = ' ', after = ' '] = [text[at - 1], text[at + run.length]];
  const sign = run[0];
  if (sign === '_' && /\w/.test(before) && /\w/.test(after)) return '';
  if (run === '*' && isTimes(before, after)) return '';
  let left = run;
  while (left && /\S/.test(before)) {
    const last = open.at(-1);
    if (!last || last.mark[0] !== sign || last.mark.length > left.length) break;
    left = left.slice(last.mark.length);
    open.pop();
  }
  if (!left || /\s/.test(after)) return left;
  const marks = sign === '~' ? ['~~'] : [sign?.repeat(2), sign];
  const fitting = left.length === 3 ? marks : marks.filter((mark) => mark === left);
  open.push(...fitting.map((mark) => ({ mark: mark as string, end: at + run.length })));
  return '';
}

function closeMarks(text: string, open: OpenMark[]): string {
  let kept = text.trimEnd();
  const marks = open.toReversed();
  // Removes opening marks without text.
  while (marks[0] && marks[0].end >= kept.length) kept = kept.slice(0, -(marks.shift()?.mark.length ?? 0)).trimEnd();
  return kept + marks.map(({ mark }) => mark).join('');
}
