/** Options for `sharp`: accepts slightly damaged or truncated pictures, like browsers do. */
export const LENIENT = { failOn: 'none' } as const;
