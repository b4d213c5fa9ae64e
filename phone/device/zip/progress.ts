const EVERY_MS = 100;

/** Counts bytes and regularly reports their share of `total`. The end is only reported when everything is on disk. */
export function progress(total: number, onProgress?: (fraction: number) => void): (bytes: number) => void {
  let done = 0;
  let told = 0;
  return (bytes) => {
    done += bytes;
    if (!onProgress || done >= total || Date.now() - told < EVERY_MS) return;
    told = Date.now();
    onProgress(done / total);
  };
}
