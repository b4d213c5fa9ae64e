const callbacks = new Set<() => Promise<void>>();

/** For whatever saves data by itself. A restore calls `close`, which saves it a last time. Returns a function that removes it. */
export function closeBeforeRestore(close: () => Promise<void>): () => void {
  callbacks.add(close);
  return () => callbacks.delete(close);
}

/** Before data is replaced by a backup: nothing old is saved after this. */
export async function closeAllBeforeRestore(): Promise<void> {
  await Promise.all([...callbacks].map((close) => close()));
}
