import type { SessionCore } from './SessionCore.ts';

/** Releases what holds a model. What was made after the chat closed is released by another call. */
export function disposeHelpers({ helpers }: SessionCore): void {
  const { embeddings, agents } = helpers;
  helpers.embeddings = undefined;
  helpers.agents = undefined;
  for (const helper of [embeddings, agents]) {
    Promise.resolve(helper?.dispose()).catch((error) => console.warn('A helper of the chat was not released:', error));
  }
}
