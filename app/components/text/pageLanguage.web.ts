/** By it a screen reader chooses its voice, and the browser how words break. */
export function setPageLanguage(language: string): void {
  document.documentElement.lang = language;
}
