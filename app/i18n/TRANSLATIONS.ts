/** English interface texts, exactly as the code writes them, and their translations. */
export type TranslationTable = Readonly<Record<string, string>>;

/** By language code. Only the table in use is loaded. */
export const TRANSLATIONS: Readonly<Record<string, () => Promise<TranslationTable>>> = {
  es: async () => (await import('./tables/ES.ts')).ES,
  fr: async () => (await import('./tables/FR.ts')).FR,
  ko: async () => (await import('./tables/KO.ts')).KO,
  ja: async () => (await import('./tables/JA.ts')).JA,
  pl: async () => (await import('./tables/PL.ts')).PL,
  pt: async () => (await import('./tables/PT.ts')).PT,
  ru: async () => (await import('./tables/RU.ts')).RU,
  vi: async () => (await import('./tables/VI.ts')).VI,
  zh: async () => (await import('./tables/ZH.ts')).ZH,
};
