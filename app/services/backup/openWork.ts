const openWork = new Set<() => Promise<void>>();

/** For whatever saves data by itself. A restore calls `close`, which saves it a last time. Returns a function that removes it. */
export function addOpenWork(close: () => Promise<void>): () => void {
  openWork.add(close);
  return () => openWork.delete(close);
}

/** Before data is replaced by a backup: nothing old is saved after this. */
export async function closeOpenWork(): Promise<void> {
  await Promise.all([...openWork].map((close) => close()));
}
