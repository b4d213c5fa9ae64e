import { TRANSLATION_DEBUG_MODE } from '../config/release.ts';
import { VEYRA_APPS } from '../models/apps/VEYRA_APPS.ts';
import { TRANSLATIONS, type TranslationTable } from './TRANSLATIONS.ts';

export type Parameters = Record<string, string | number>;
/** An interface text in the user's language; `{{name}}` in it takes the parameter of that name. */
export type Translate = (key: string, parameters?: Parameters) => string;
export type AppTextField = 'name' | 'tagline' | 'description';

const SCREEN_APP_MAP = new Map<string, Record<AppTextField, string>>(
  VEYRA_APPS.map(({ screen, name, tagline, description }) => [screen, { name, tagline, description }]),
);

const missing = new Set<string>();

const loaded = new Map<string, TranslationTable>();

let language = 'en';

/** The one that the screens speak, from this start to the next: dates, sizes and numbers are written in it too. */
export const interfaceLanguage = () => language;

/** Languages without a table, as English, need none. */
export async function loadTranslations(code: string): Promise<void> {
  const table = await TRANSLATIONS[code]?.();
  if (table) loaded.set(code, table);
}

/** From now on the interface speaks this language, if its table is loaded. */
export function speak(code: string): void {
  language = loaded.has(code) ? code : 'en';
}

/** The table of a language, once it is loaded. */
export const findTranslations = (code: string) => loaded.get(code);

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

/** For texts that a service composes, such as how far it has come. */
export const t: Translate = (key, parameters) => translate(loaded.get(language), key, parameters);

/** A text of the mini-app with this route. */
export function translateApp(table: TranslationTable | undefined, screen: string, field: AppTextField): string {
  return entry(table, `${screen}.${field}`) || (SCREEN_APP_MAP.get(screen)?.[field] ?? '');
}
