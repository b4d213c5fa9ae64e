export const match = ({ text, pattern }: { text: string; pattern: RegExp }) => text.match(pattern);

export const findAll = ({ text, patterns }: { text: string; patterns: RegExp[] }) =>
  patterns.map((pattern) => pattern.test(text));
