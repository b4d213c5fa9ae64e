/** Sets the language of the page. It affects screen readers, hyphenation, and the font for Chinese and Japanese. */
export function setPageLanguage(language: string): void {
  // On large screens the app runs in a frame.
  for (const { document } of [self, top ?? self]) document.documentElement.lang = language;
}
