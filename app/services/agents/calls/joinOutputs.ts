import { textOf } from '../tools/textOf.ts';

/** Adds a sentence for the model to a tool's result. */
export const joinOutputs = (output: unknown, sentence: string): unknown =>
  sentence ? [textOf(output), sentence].filter(Boolean).join('\n\n') : output;
