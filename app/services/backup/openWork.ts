const open = new Set<() => Promise<void>>();

/** It writes what it holds, until the returned function is called. `close` saves it and lets it go. */
export function addOpenWork(close: () => Promise<void>): () => void {
  open.add(close);
  return () => open.delete(close);
}

/** For when other data takes the place of what they hold: nothing more is written from them. */
export async function closeOpenWork(): Promise<void> {
  await Promise.all([...open].map((close) => close()));
}
