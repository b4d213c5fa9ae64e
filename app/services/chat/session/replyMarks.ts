/** Elements that end a reply: what they ask for is done before the model goes on. */
const ENDING_ELEMENTS = ['tool_call', 'stable_diffusion_prompt'];

function findElement(text: string, name: string, from: number): { start: number; end: number } | undefined {
  const open = text.indexOf(`<${name}>`, from);
  const close = open < 0 ? -1 : text.indexOf(`</${name}>`, open);
  return close < 0 ? undefined : { start: open + name.length + 2, end: close };
}

/** Where a reply ends because a request in it is complete. */
export function endOfRequest(text: string, from: number): number | undefined {
  for (const name of ENDING_ELEMENTS) {
    const found = findElement(text, name, from);
    if (found) return found.end + name.length + 3;
  }
  return undefined;
}

/** The picture that a reply describes. */
export function imagePromptOf(text: string): string | undefined {
  const found = findElement(text, 'stable_diffusion_prompt', 0);
  return found && text.slice(found.start, found.end);
}
