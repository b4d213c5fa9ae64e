const GAP = ' '.repeat(12);

/** Formats facts about the app for the model. */
export const report = (heading: string, lines: string[]): string => [heading, GAP, ...lines].join('\n');
