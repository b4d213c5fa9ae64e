let isRunning = false;

/** Fails if a backup is already being made or restored: two at once would mix their data. */
export async function oneAtATime(work: () => Promise<void>): Promise<void> {
  if (isRunning) throw new Error('Another backup is still being made or restored. Try again once it is done.');
  isRunning = true;
  try {
    await work();
  } finally {
    isRunning = false;
  }
}
