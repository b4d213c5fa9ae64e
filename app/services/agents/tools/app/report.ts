const GAP = ' '.repeat(12);

/** What Veyra finds about herself, as the model reads it. */
export const report = (heading: string, lines: string[]): string => [heading, GAP, ...lines].join('\n');
