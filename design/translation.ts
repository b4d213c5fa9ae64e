interface Translation {
  t(text: string, parameters?: Record<string, string | number>): string;
  interfaceLanguage(): string;
}

let translation: Translation = {
  t: (text, parameters = {}) => text.replace(/\{\{(\w+)\}\}/g, (whole, name) => String(parameters[name] ?? whole)),
  interfaceLanguage: () => 'en',
};

/** Translates a text into the interface's language. */
export const t: Translation['t'] = (text, parameters) => translation.t(text, parameters);

export const interfaceLanguage = () => translation.interfaceLanguage();

/** The app has the translations. */
export function setTranslation(newTranslation: Translation): void {
  translation = newTranslation;
}
