import { TRANSLATION_DEBUG_MODE } from '../config/release.ts';
import { VEYRA_APPS } from '../models/apps/VEYRA_APPS.ts';
import { TRANSLATIONS, type TranslationTable } from './TRANSLATIONS.ts';

export type Parameters = Record<string, string | number>;
export type AppTextField = 'name' | 'tagline' | 'description';

const SCREEN_APP_MAP = new Map<string, Record<AppTextField, string>>(
  VEYRA_APPS.map(({ screen, name, tagline, description }) => [screen, { name, tagline, description }]),
);

const missing = new Set<string>();

/** The table of a language; none for English and for languages without one. */
export async function loadTranslations(language: string): Promise<TranslationTable | undefined> {
  return TRANSLATIONS[language]?.();
}

const entry = (table: TranslationTable | undefined, key: string) =>
  table && Object.hasOwn(table, key) ? table[key] : undefined;

/** An interface text in the language of a table. The English text is the key; "{{name}}" takes a parameter. */
export function translate(table: TranslationTable | undefined, key: string, parameters: Parameters = {}): string {
  if (TRANSLATION_DEBUG_MODE && table && !Object.hasOwn(table, key)) {
    missing.add(key);
    console.log('missingTranslations', JSON.stringify([...missing]));
  }
  return Object.entries(parameters).reduce(
    (text, [name, value]) => text.replaceAll(`{{${name}}}`, () => String(value)),
    entry(table, key) || key,
  );
}

/** A text of the mini-app with this route. */
export function translateApp(table: TranslationTable | undefined, screen: string, field: AppTextField): string {
  return entry(table, `${screen}.${field}`) || (SCREEN_APP_MAP.get(screen)?.[field] ?? '');
}
