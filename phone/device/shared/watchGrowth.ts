import { stat } from 'node:fs/promises';

const PROGRESS_MS = 100;

/** Reports the progress of a file that another program writes. Returns a function that stops it. */
export function watchGrowth(file: string, fullSize: number, onProgress?: (fraction: number) => void): () => void {
  if (!onProgress) return () => {};
  let isGrowing = true;
  const tell = async () => {
    const grown = await stat(file).catch(() => undefined);
    if (grown && isGrowing && fullSize) onProgress(Math.min(1, grown.size / fullSize));
  };
  const watch = setInterval(tell, PROGRESS_MS);
  return () => {
    isGrowing = false;
    clearInterval(watch);
  };
}
