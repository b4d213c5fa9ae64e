import { setTranslation } from '../../design/translation.ts';
import { TRANSLATION_DEBUG_MODE } from '../config/release.ts';
import { VEYRA_APPS } from '../models/apps/VEYRA_APPS.ts';
import { TRANSLATIONS, type TranslationTable } from './TRANSLATIONS.ts';

export type Parameters = Record<string, string | number>;
export type Translate = (key: string, parameters?: Parameters) => string;
export type AppTextField = 'name' | 'tagline' | 'description';

const SCREEN_APP_MAP = new Map<string, Record<AppTextField, string>>(
  VEYRA_APPS.map(({ screen, name, tagline, description }) => [screen, { name, tagline, description }]),
);

const missing = new Set<string>();

const loaded = new Map<string, TranslationTable>();

let language = 'en';

/** The language that was asked for. */
let wanted = 'en';

/**
 * The current language of the interface. Use it also for dates, sizes and numbers. It changes only after a restart.
 */
export const interfaceLanguage = () => language;

/** What the user speaks: the language of the interface, or the one that it should have but doesn't know. */
export const usersLanguage = () => wanted;

/** Does nothing for languages without a table, such as English. */
export async function loadTranslations(code: string): Promise<void> {
  const table = await TRANSLATIONS[code]?.();
  if (table) loaded.set(code, table);
}

/** Sets the language, or English if its table is not loaded. Call this before the first screen is rendered. */
export function setInterfaceLanguage(code: string): void {
  wanted = code;
  language = loaded.has(code) ? code : 'en';
}

const entry = (table: TranslationTable | undefined, key: string) =>
  table && Object.hasOwn(table, key) ? table[key] : undefined;

/** Translates a text of the interface. The English text is the key. `{{name}}` is replaced by the parameter `name`. */
export const t: Translate = (key, parameters = {}) => {
  const table = loaded.get(language);
  if (TRANSLATION_DEBUG_MODE && table && !Object.hasOwn(table, key)) {
    missing.add(key);
    console.log('missingTranslations', JSON.stringify([...missing]));
  }
  return Object.entries(parameters).reduce(
    (text, [name, value]) => text.replaceAll(`{{${name}}}`, () => String(value)),
    entry(table, key) || key,
  );
};

/** Translates a text of a mini-app. `screen` is its route. */
export const tA = (screen: string, field: AppTextField): string =>
  entry(loaded.get(language), `${screen}.${field}`) || (SCREEN_APP_MAP.get(screen)?.[field] ?? '');

// `design` and `phone/page` can't import this file.
setTranslation({ t, interfaceLanguage });
