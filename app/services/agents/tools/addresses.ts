import { SEARCH_ENGINE_URL } from '../../../config/services.ts';
import type { AgentData } from '../AgentData.ts';
import { textOf } from './textOf.ts';

export const hostOf = (address: string): string => (URL.canParse(address) ? new URL(address).host : address);

/** In a search engine's query these marks, wide ones too, open another site, which then gets the words. */
export const withoutCommands = (query: string): string => query.replace(/[!\\\uff01\uff3c\ufe57\ufe68]/g, ' ');

const searchHost = URL.canParse(SEARCH_ENGINE_URL) ? new URL(SEARCH_ENGINE_URL).host : '';

/** The address that a tool gets, without the marks behind it. */
export const addressIn = (text: string): string => withoutSearchCommands(withoutClosingMarks(text));

/** An agent's maker could also write commands into a query. */
export function withoutSearchCommands(address: string): string {
  const url = URL.canParse(address) ? new URL(address) : undefined;
  if (!url || !searchHost || !url.host.endsWith(searchHost)) return address;
  for (const [name, value] of [...url.searchParams]) url.searchParams.set(name, withoutCommands(value));
  return url.href;
}

const OPENING: Record<string, string> = { ')': '(', ']': '[', '}': '{' };
const MARKS = '.,;:!?\'"*>…’”»。，、；：！？）」』';

/** Removes punctuation after an address. Closing brackets stay if the address has the opening ones. */
export function withoutClosingMarks(address: string): string {
  const count = (letter: string) => address.split(letter).length - 1;
  const surplus = Object.fromEntries(
    Object.entries(OPENING).map(([closing, opening]) => [closing, count(closing) - count(opening)]),
  );
  let end = address.length;
  for (; end > 0; end--) {
    const last = address.charAt(end - 1);
    if (!MARKS.includes(last) && !((surplus[last] ?? 0) > 0)) break;
    if (last in surplus) surplus[last] = (surplus[last] as number) - 1;
  }
  return address.slice(0, end);
}

/**
 * The hosts to which an agent itself can send what the user writes, and what its tools read. A request that is always the same
 * tells its server at least that the agent was triggered, for instance by a word. For hosts that only turn up later the user is
 * asked.
 */
export function recipientsOf({ toolsData }: Pick<AgentData, 'toolsData'>): string[] {
  const addresses = toolsData.map(({ parameters }) => textOf(parameters.url)).filter((url) => URL.canParse(url));
  // Many sites send the visitor on to an address that stands in theirs.
  const withNext = addresses.flatMap((url) => withoutEscapes(url).split(/(?=https?:\/\/)/i));
  return [...new Set(withNext.filter((url) => URL.canParse(url)).map(hostOf))];
}

/** A site may escape an address twice, and "%68ttp" is "http". */
const withoutEscapes = (url: string): string =>
  url.replace(/%(?:25)*([2-7][\da-f])/gi, (_, code) => String.fromCharCode(Number.parseInt(code, 16)));
