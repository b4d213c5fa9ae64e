let isRunning = false;

/** A backup made while another one takes its place would mix both; so do two that are restored at once. */
export async function oneAtATime(work: () => Promise<void>): Promise<void> {
  if (isRunning) throw new Error('Another backup is still being made or restored. Try again once it is done.');
  isRunning = true;
  try {
    await work();
  } finally {
    isRunning = false;
  }
}
