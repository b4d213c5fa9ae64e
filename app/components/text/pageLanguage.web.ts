/** Sets the language of the page. It affects screen readers, hyphenation, and the font for Chinese and Japanese. */
export function setPageLanguage(language: string): void {
  document.documentElement.lang = language;
}
