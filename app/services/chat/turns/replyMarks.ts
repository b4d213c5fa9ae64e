/** Elements by which a reply asks for something: for a tool's answer, or for a picture. */
export type Request = 'tool_call' | 'stable_diffusion_prompt';

/** The first complete element from `from` on that isn't part of code. */
function findRequest(text: string, name: Request, from: number): { start: number; end: number } | undefined {
  const opening = `<${name}>`;
  for (let open = text.indexOf(opening, from); open >= 0; open = text.indexOf(opening, open + 1)) {
    const close = text.indexOf(`</${name}>`, open);
    if (close < 0) return undefined;
    if (!isInCode(text, open)) return { start: open + opening.length, end: close };
  }
  return undefined;
}

/** Where a reply ends because a request in it is complete, one of those that somebody answers. */
export function endOfRequest(text: string, from: number, answered: readonly Request[]): number | undefined {
  for (const name of answered) {
    const found = findRequest(text, name, from);
    if (found) return found.end + `</${name}>`.length;
  }
  return undefined;
}

/** The picture that a reply describes. */
export function imagePromptOf(text: string): string | undefined {
  const found = findRequest(text, 'stable_diffusion_prompt', 0);
  return found && text.slice(found.start, found.end);
}

/** The first tool call of a text, as it stands there and without its marks. */
export function toolCallOf(text: string): { whole: string; json: string } | undefined {
  const found = findRequest(text, 'tool_call', 0);
  if (!found) return undefined;
  const json = text.slice(found.start, found.end);
  return { whole: `<tool_call>${json}</tool_call>`, json };
}

/** What of a reply that was gone on with is still to be acted on: a complete request before `start` has been answered. */
export function unansweredPart(text: string, start: number): string {
  const earlier = text.slice(0, start);
  return toolCallOf(earlier) || imagePromptOf(earlier) ? text.slice(start) : text;
}

/** A code block, or code within the line, has begun before this place. It may still be open. */
export function isInCode(text: string, place: number): boolean {
  const lines = text.slice(0, place).split('\n');
  let fence = '';
  for (const line of lines) {
    const mark = /^\s*(`{3,}|~{3,})/.exec(line)?.[1] ?? '';
    if (!fence) fence = mark;
    else if (mark.startsWith(fence)) fence = '';
  }
  if (fence) return true;
  let open = 0;
  for (const [ticks] of (lines.at(-1) ?? '').matchAll(/`+/g)) {
    if (!open) open = ticks.length;
    else if (ticks.length === open) open = 0;
  }
  return open > 0;
}
