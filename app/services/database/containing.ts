/** Letters that stand for one another besides their capitals. */
const ALIKE = ['σς', 'iıİ'];
/** Far below where the database refuses a pattern. */
const LONGEST = 4000;

/**
 * The GLOB pattern of texts that hold this one, whatever its capitals: the database alone knows only those of ASCII.
 * "%" and "_" are wildcards.
 */
export function containing(text: string): string {
  return `*${[...text].slice(0, LONGEST).map(inAllForms).join('')}*`;
}

function inAllForms(character: string): string {
  if (character === '%') return '*';
  if (character === '_') return '?';
  if (/[*?[]/.test(character)) return `[${character}]`;
  const forms = formsOf(character);
  return forms.length > 1 ? `[${forms.join('')}]` : character;
}

function formsOf(character: string): string[] {
  const lower = character.toLowerCase();
  const letters = ALIKE.find((alike) => alike.includes(lower) || alike.includes(character)) ?? lower;
  const forms = new Set([character, ...letters, ...[...letters].map((letter) => letter.toUpperCase())]);
  // A capital of several letters, such as that of "ß", has no place in a pattern.
  return [...forms].filter((form) => [...form].length === 1);
}
