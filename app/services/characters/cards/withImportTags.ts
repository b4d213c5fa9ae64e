/** The card's own tags, and where it came from: each once, whatever its letter case. */
export function withImportTags(tags: readonly string[]): string[] {
  const all = [...tags.map((tag) => tag.trim()).filter(Boolean), 'imported', 'tavern'];
  return all.filter((tag, at) => all.findIndex((other) => other.toLowerCase() === tag.toLowerCase()) === at);
}
