/** By it a screen reader chooses its voice, and the browser its signs for Chinese or Japanese and how words break. */
export function setPageLanguage(language: string): void {
  document.documentElement.lang = language;
}
