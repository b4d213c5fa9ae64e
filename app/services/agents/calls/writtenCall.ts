import { isInThought, toolCallOf } from '../../chat/turns/replyMarks.ts';
import { isRecord } from '../../utils/values.ts';

export interface ToolCall {
  name: string;
  arguments: Record<string, unknown>;
}

/** A call in a text, and what stands before and behind it. */
export interface WrittenCall {
  call: ToolCall;
  before: string;
  rest: string;
}

const NAMES = ['name', 'tool', 'tool_name', 'function', 'action'];
const ARGUMENTS = ['arguments', 'parameters', 'args', 'input', 'action_input'];
/** Longer texts with so many braces are no calls. */
const MOST_OBJECTS = 100;
/** In characters. */
const LONGEST_OPENING = 200;

const plain = (name: string) =>
  name
    .trim()
    .toLowerCase()
    .replace(/[\s_]+/g, '-');

/**
 * The call of a tool that the model was asked for, in whatever form it has written it: without tags, in a code block, as
 * "<function=name>{…}". `isAsked` gets a name with hyphens.
 */
export function findAskedCall(text: string, isAsked: IsAsked): WrittenCall | undefined {
  let open = text.indexOf('{');
  for (let count = 0; open >= 0 && count < MOST_OBJECTS; count++) {
    const found = isInThought(text, open) ? undefined : objectAt(text, open);
    const before = text.slice(0, open);
    // "set-alarm({…})", "[TOOL_CALLS]set-alarm{…}".
    const [, named = ''] = /([\w-]+)["'`>\])]*[\s:=(]*(?:```(?:json)?\s*)?$/.exec(before.slice(-LONGEST_OPENING)) ?? [];
    const call =
      found && (isAsked(plain(named)) ? callOf(plain(named), found.value) : callInside(found.value, isAsked));
    if (call) return { call, before: withoutOpening(before, call.name), rest: text.slice(found?.end) };
    open = text.indexOf('{', found?.end ?? open + 1);
  }
  return undefined;
}

/** A call in the usual tags, of whatever tool. Undefined if it can't be read. */
export function readTaggedCall(text: string): WrittenCall | undefined {
  const tagged = toolCallOf(text);
  const value = tagged && objectAt(tagged.json, tagged.json.indexOf('{'))?.value;
  const call = value && namedCall(value, () => true);
  if (!call) return undefined;
  const start = text.indexOf(tagged.whole);
  return { call, before: text.slice(0, start), rest: text.slice(start + tagged.whole.length) };
}

/** How calls begin that aren't in the usual tags. */
const BEGINNING = /```json|<function|\[TOOL_CALLS|\{\s*"|\[\s*\{/g;

/** Of a growing reply: shows the tool's call as soon as it begins, in whatever form. */
export function markBegunCall(text: string, toolId: string): string {
  if (text.includes('<tool_call>')) return text;
  const start = [...text.matchAll(BEGINNING)].find(({ index }) => !isInThought(text, index))?.index;
  if (start === undefined) return text;
  return `${withoutOpening(text.slice(0, start), toolId)}<tool_call>{"name": "${toolId}"}`;
}

/** The call in its usual form, with more that the chat shows of it. */
export const writeCall = (call: ToolCall, more: object = {}): string =>
  `<tool_call>${JSON.stringify({ ...call, ...more })}</tool_call>`;

/** The JSON object that begins here. Brackets that are missing at the end of the text are added. */
function objectAt(text: string, start: number): { value: Record<string, unknown>; end: number } | undefined {
  const open: string[] = [];
  let isInText = false;
  let end = start;
  for (; start >= 0 && end < text.length; end++) {
    const letter = text.charAt(end);
    if (isInText && letter === '\\') end++;
    else if (letter === '"') isInText = !isInText;
    else if (isInText) continue;
    else if (letter === '{' || letter === '[') open.push(letter === '{' ? '}' : ']');
    else if (letter === open.at(-1) && open.pop() && !open.length) break;
  }
  try {
    const value: unknown = JSON.parse(text.slice(start, end + 1).trim() + open.reverse().join(''));
    return isRecord(value) ? { value, end: end + 1 } : undefined;
  } catch {
    return undefined;
  }
}

type IsAsked = (name: string) => boolean;

/** Servers wrap calls in other objects: {"tool_calls": [{"function": {…}}]}, {"set-alarm": {…}}. */
function callInside(value: unknown, isAsked: IsAsked): ToolCall | undefined {
  if (Array.isArray(value)) return first(value, (one) => callInside(one, isAsked));
  if (!isRecord(value)) return undefined;
  const call = namedCall(value, (name) => isAsked(plain(name)));
  if (call) return { ...call, name: plain(call.name) };
  return first(Object.entries(value), ([key, inner]) =>
    isRecord(inner) && isAsked(plain(key)) ? callOf(plain(key), inner) : callInside(inner, isAsked),
  );
}

function first<Item, Result>(items: Item[], find: (item: Item) => Result | undefined): Result | undefined {
  for (const item of items) {
    const found = find(item);
    if (found) return found;
  }
  return undefined;
}

function namedCall(value: Record<string, unknown>, isAsked: IsAsked): ToolCall | undefined {
  const key = NAMES.find((one) => typeof value[one] === 'string' && isAsked(value[one]));
  if (key === undefined) return undefined;
  const { [key]: name, ...others } = value;
  return callOf(String(name), others);
}

/** Arguments may be a text with JSON, or stand beside the name. */
function callOf(name: string, value: Record<string, unknown>): ToolCall {
  const key = ARGUMENTS.find((one) => one in value);
  const given = key === undefined ? value : value[key];
  const read = typeof given === 'string' ? objectAt(given, given.indexOf('{'))?.value : given;
  return { name, arguments: isRecord(read) ? read : {} };
}

/** Removes what only leads to the call: tags, the beginning of a code block, the tool's name. Thoughts stay closed. */
function withoutOpening(before: string, name: string): string {
  const written = name.split('-').join('[-_ ]');
  const tag = '<(?!/?think|/thought)[^<>|]*>|\\[(?!/?THINK)/?[A-Z_]+\\]';
  const opening = new RegExp(`(?:${tag}|\`\`\`[\\w-]+|\\b(?:functions?\\.)?${written}\\b|[\\s\`("':=\\[])+$`, 'i');
  return before.slice(0, -LONGEST_OPENING) + before.slice(-LONGEST_OPENING).replace(opening, '');
}
