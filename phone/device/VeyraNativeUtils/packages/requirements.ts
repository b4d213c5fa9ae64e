import { satisfies, validRange } from '@renovatebot/pep440';

export interface Requirement {
  /** In the index's spelling: lower case with hyphens. */
  name: string;
  extras: string[];
  specifiers: string;
}

export const PYTHON_VERSION = '3.14.2';

/** Values of the environment variables in a package's conditions. */
const SURROUNDINGS: Record<string, string> = {
  python_version: '3.14',
  python_full_version: PYTHON_VERSION,
  implementation_version: PYTHON_VERSION,
  os_name: 'posix',
  sys_platform: 'emscripten',
  platform_system: 'Emscripten',
  platform_machine: 'wasm32',
  platform_release: '',
  platform_version: '',
  platform_python_implementation: 'CPython',
  implementation_name: 'cpython',
};

export const plainPackageName = (name: string): string => name.toLowerCase().replace(/[-_.]+/g, '-');

/** The dependencies listed in a package's METADATA that apply here and to these extras. */
export function requirementsOf(metadata: string, extras: string[]): Requirement[] {
  const [headers = ''] = metadata.replaceAll('\r\n', '\n').split('\n\n');
  return [...headers.matchAll(/^Requires-Dist:(.+)$/gim)].flatMap(([, text = '']) => {
    const [needed = '', condition] = text.split(/;(.*)/s);
    const holds = !condition || ['', ...extras].some((extra) => new Condition(condition, extra).holds());
    if (!holds) return [];
    const requirement = parseRequirement(needed);
    if (!requirement) throw new Error(`A package asks for something that the index doesn't have: ${needed.trim()}`);
    return [requirement];
  });
}

/** Parses "moon", "moon==1.0" or "moon[dark] (>=1.0, <2)". */
export function parseRequirement(text: string): Requirement | undefined {
  const match = /^\s*([a-z0-9](?:[a-z0-9._-]*[a-z0-9])?)\s*(?:\[([^\]]*)\])?\s*\(?([^()@]*)\)?\s*$/i.exec(text);
  const [, name = '', extras = '', specifiers = ''] = match ?? [];
  if (!name || !validRange(specifiers.trim())) return undefined;
  return {
    name: plainPackageName(name),
    extras: extras.split(',').flatMap((extra) => extra.trim() || []),
    specifiers: specifiers.trim(),
  };
}

/** A condition such as 'python_version < "3.11" and (extra == "socks" or os_name == "nt")'. */
class Condition {
  private readonly words: string[];

  constructor(
    text: string,
    private readonly extra: string,
  ) {
    this.words = text.match(/"[^"]*"|'[^']*'|[()]|[<>=!~]+|\w+/g) ?? [];
  }

  holds(): boolean {
    let result = this.all();
    while (this.take('or')) result = this.all() || result;
    return result;
  }

  private all(): boolean {
    let result = this.one();
    while (this.take('and')) result = this.one() && result;
    return result;
  }

  private one(): boolean {
    if (this.take('(')) {
      const result = this.holds();
      this.take(')');
      return result;
    }
    const left = this.value();
    const operator = this.take('not') ? `not ${this.words.shift()}` : (this.words.shift() ?? '');
    const right = this.value();
    if (operator === 'in') return right.includes(left);
    if (operator === 'not in') return !right.includes(left);
    if (/^\d/.test(left) && /^\d/.test(right)) return satisfies(left, operator + right);
    return operator === '!=' ? left !== right : left === right;
  }

  private value(): string {
    const word = this.words.shift() ?? '';
    if (/^["']/.test(word)) return word.slice(1, -1);
    return word === 'extra' ? this.extra : (SURROUNDINGS[word] ?? '');
  }

  private take(word: string): boolean {
    if (this.words[0] !== word) return false;
    this.words.shift();
    return true;
  }
}
