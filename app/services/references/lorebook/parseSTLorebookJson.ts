/*
 * Turns the JSON of a lorebook file into entries and fills in defaults for what is left out.
 * readEntries throws at the first entry that lacks a required field, so one bad entry rejects the
 * whole file. parseSTLorebookJson turns that error, like a syntax error, into a message and an
 * empty list. The types of the values are not checked, so code that uses the entries must expect
 * wrong ones.
 */
import { t } from '../../../i18n/translation.ts';
import { tell, translateError } from '../../utils/alerts.ts';
import { isRecord } from '../../utils/values.ts';
import type { WorldInfoEntry } from './WorldInfoEntry.ts';

/** The entries of a lorebook file. The user is told when it can't be read, and the result is empty. */
export async function parseSTLorebookJson(json: string): Promise<WorldInfoEntry[]> {
  try {
    return readEntries(JSON.parse(json));
  } catch (error) {
    const { name } = error as Error;
    tell('Failed to parse STLorebook JSON: {{error}}', undefined, { error: `${name}: ${translateError(error)}` });
    return [];
  }
}

/** Throws if an entry lacks a required field. */
export function readEntries(book: unknown): WorldInfoEntry[] {
  const entries = isRecord(book) && book.entries;
  if (!entries) throw new Error('Entries object not found in STLorebook JSON');
  // Numbered entries come first, in the order of their numbers.
  return Object.entries(entries).map(([key, entry]) => readEntry(key, isRecord(entry) ? entry : {}));
}

function readEntry(key: string, entry: Record<string, unknown>): WorldInfoEntry {
  const required = (value: unknown, field: string) => {
    // Only undefined and null count as missing: a uid of 0, an empty content and an empty list
    // pass.
    if (value !== undefined && value !== null) return value;
    if (field === 'uid') throw new Error(t('Entry {{key}} is missing a UID', { key }));
    throw new Error(t('Entry {{key}} is missing {{field}}', { key, field }));
  };
  // The keys may be stored as "keys" or "key". An optional field that is null becomes undefined,
  // like one left out.
  return {
    group: entry.group ?? 'default',
    uid: required(entry.uid, 'uid'),
    groupWeight: entry.groupWeight ?? 1,
    world: entry.world ?? '',
    content: required(entry.content, 'content'),
    keys: required(entry.keys || entry.key, 'keys'),
    keysecondary: required(entry.keysecondary, 'keysecondary'),
    selective: entry.selective ?? true,
    order: entry.order ?? 0,
    probability: entry.probability ?? 100,
    ...Object.fromEntries(OPTIONAL.map((name) => [name, entry[name] ?? undefined])),
  } as WorldInfoEntry;
}

/**
 * An optional field that isn't listed here is lost in reading. The satisfies clause makes the
 * compiler reject names that WorldInfoEntry lacks.
 */
const OPTIONAL = [
  'caseSensitive',
  'constant',
  'disable',
  'decorators',
  'position',
  'depth',
  'role',
  'preventRecursion',
  'delayUntilRecursion',
  'cooldown',
  'delay',
  'excludeRecursion',
  'groupOverride',
  'matchWholeWords',
  'scanDepth',
  'selectiveLogic',
  'sticky',
  'useGroupScoring',
  'useProbability',
] as const satisfies (keyof WorldInfoEntry)[];
