import { isRecord } from '../../utils/values.ts';
import { TOOLS } from './TOOLS.ts';
import { textOf } from './textOf.ts';

const HARMLESS_HEADERS = ['accept', 'accept-language', 'content-type', 'user-agent'];
const LETTERS = '[^\\s"\'=&?#:;,{}<>]{0,40}';
const NAME = `${LETTERS}(?:key|token|secret|auth|pass|appid)${LETTERS}`;
const SECRET_NAME = new RegExp(NAME, 'i');
const LOGIN = /^(\s*\w+:\/\/)([^/?#]*)@/;
const IN_ADDRESS = new RegExp(`([?&;#]${NAME}=)([^&;#]*)`, 'gi');
/** Webhooks have their key in the path, or call it a code or signature. */
const IN_WEBHOOK = /(?<=^\s*\w+:\/\/[^?#]*\/)[\w:~.-]{16,}(?=[/?#]|$)|(?<=[?&;](?:code|sig|signature)=)[^&;#]{16,}/g;
const HEXADECIMAL = /^[\da-f-]{24,}$/;
/** Digits among small and capital letters, or three numbers among small ones. */
const MIXED = /^(?=.*\d)(?=.*[a-z]).*[A-Z]|^(?=[a-z]*\d+[a-z]+\d+[a-z]+\d)[a-z\d]{20,}$/;
/** "2024_Summer_Olympics" is the name of a page. */
const WORDS = /^(?:(?:[A-Z]?[a-z]+|[A-Z]+|\d+)(?:[-_.:~]+|$))+$/;
const isKey = (text: string) => HEXADECIMAL.test(text) || (MIXED.test(text) && !WORDS.test(text));
/** Of a body that isn't JSON, for instance a form or JSON with bare placeholders. */
const IN_TEXT = new RegExp(`(${NAME}["']?\\s*[=:]\\s*)("(?:[^"\\\\]|\\\\.)*"|[^&\\s,}]*)`, 'gi');
const ONLY_PLACEHOLDER = /^"?\{\{[^{}]+\}\}"?$/;

/** Gets the text of a secret, and gives what stands there instead. */
type Change = (secret: string) => string;

const blank: Change = (secret) => (ONLY_PLACEHOLDER.test(secret) ? secret : secret.startsWith('"') ? '""' : '');

/** For sharing: a replacer of `JSON.stringify` that blanks passwords and keys in the addresses, headers and bodies of tools. */
export function withoutSecrets(name: string, value: unknown): unknown {
  const isDescription = TOOLS.some(({ parameters }) => parameters[name] === value);
  if (typeof value !== 'string' || isDescription) return value;
  if (name === 'url') return inAddress(value, blank);
  if (name === 'headers') return value && inHeaders(value, blank);
  return name === 'body' ? inBody(value) : value;
}

/** What a server may repeat in an error, which the model reads. */
export function secretsIn(url: string, headers: string): string[] {
  const found: string[] = [];
  const note: Change = (secret) => {
    found.push(...secret.split(/\s+/));
    return secret;
  };
  inAddress(url, note);
  inHeaders(headers, note);
  return found;
}

const inAddress = (address: string, change: Change) =>
  address
    .replace(LOGIN, (_, scheme, login) => `${scheme}${change(login)}@`)
    .replace(IN_WEBHOOK, (text) => (isKey(text) ? change(text) : text))
    .replace(IN_ADDRESS, (_, name, value) => name + change(value));

function inHeaders(text: string, change: Change): string {
  try {
    const headers: unknown = JSON.parse(text);
    if (!isRecord(headers)) return change(text);
    const changed = Object.entries(headers).map(([name, value]) => [
      name,
      HARMLESS_HEADERS.includes(name.trim().toLowerCase()) ? value : change(textOf(value)),
    ]);
    return JSON.stringify(Object.fromEntries(changed));
  } catch {
    return change(text);
  }
}

function inBody(text: string): string {
  try {
    return JSON.stringify(JSON.parse(text, (name, value) => (SECRET_NAME.test(name) ? blank(textOf(value)) : value)));
  } catch {
    return text.replace(IN_TEXT, (_, name, value) => name + blank(value));
  }
}
