/** Adds the tags for imported cards, and removes duplicates. Upper and lower case are equal. */
export function withImportTags(tags: readonly string[]): string[] {
  const all = [...tags.map((tag) => tag.trim()).filter(Boolean), 'imported', 'tavern'];
  return all.filter((tag, index) => all.findIndex((other) => other.toLowerCase() === tag.toLowerCase()) === index);
}
