import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';

export type Table = Readonly<Record<string, string>>;

export const LANGUAGES = ['es', 'fr', 'pl', 'pt', 'ru', 'vi', 'zh', 'ja', 'ko'];

/** Languages in which a missing text fails the check. */
export const COMPLETE: readonly string[] = LANGUAGES;

const fileOf = (project: string, language: string) => join(project, 'app/i18n/tables', `${language.toUpperCase()}.ts`);

export async function readTable(project: string, language: string): Promise<Table> {
  const file = fileOf(project, language);
  const repeated = repeatedKeys(readFileSync(file, 'utf8'));
  if (repeated.length) throw new Error(`${file} holds ${repeated.join(', ')} twice.`);
  const module: Record<string, Table> = await import(pathToFileURL(file).href);
  return module[language.toUpperCase()] ?? {};
}

function repeatedKeys(source: string): string[] {
  const keys = [...source.matchAll(/^ {2}(\w+|'(?:[^'\\]|\\.)*'|"(?:[^"\\]|\\.)*"):/gm)].map(([, key]) => key ?? '');
  return keys.filter((key, i) => keys.indexOf(key) !== i);
}

/** In the given order; entries that no screen shows any more are left out. */
export function writeTable(project: string, language: string, table: Table, order: readonly string[]): void {
  const name = language.toUpperCase();
  const entries = order
    .filter((key) => table[key])
    .map((key) => `  ${/^[A-Za-z_]\w*$/.test(key) ? key : quote(key)}: ${quote(table[key] ?? '')},`);
  const lines = [
    "import type { TranslationTable } from '../TRANSLATIONS.ts';",
    '',
    `export const ${name}: TranslationTable = {`,
    ...entries,
    '};',
    '',
  ];
  writeFileSync(fileOf(project, language), lines.join('\n'));
}

function quote(text: string): string {
  const escaped = JSON.stringify(text);
  if (text.includes("'")) return escaped;
  return `'${escaped.slice(1, -1).replaceAll('\\"', '"')}'`;
}
