import type { Table } from './tables.ts';

const WITHOUT_BLANKS = ['zh', 'ja'];

const count = (text: string, sign: RegExp) => (text.match(sign) ?? []).sort().join();

/** What is wrong with one entry of a table; nothing for a good one. */
export function faultsOf(table: Table, key: string, language: string): string[] {
  const value = table[key] ?? '';
  const faults: string[] = [];
  if (!value) return ['it is empty'];
  if (count(key, /\{\{[^{}]*\}\}/g) !== count(value, /\{\{[^{}]*\}\}/g)) faults.push('its placeholders differ');
  if (count(key, /\n/g) !== count(value, /\n/g)) faults.push('it has more or fewer lines');
  if (!WITHOUT_BLANKS.includes(language))
    for (const outer of [/^\s*/, /\s*$/])
      if (outer.exec(key)?.[0] !== outer.exec(value)?.[0]) faults.push('its outer blanks differ');
  const again = Object.hasOwn(table, value) ? table[value] : value;
  if (again !== value) faults.push(`"${value}" is itself a key and would be shown as "${again}"`);
  return faults;
}
