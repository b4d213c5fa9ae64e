type Translate = (text: string, parameters?: Record<string, string | number>) => string;

let translate: Translate = (text, parameters = {}) =>
  text.replace(/\{\{(\w+)\}\}/g, (whole, name) => String(parameters[name] ?? whole));

/** Translates texts of the phone's own windows into the interface's language. */
export const t: Translate = (text, parameters) => translate(text, parameters);

/** The app has the translations. */
export function setTranslation(newTranslate: Translate): void {
  translate = newTranslate;
}
