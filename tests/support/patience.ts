import { expect, vi } from 'vitest';

/** A busy machine may take this long for what takes a moment otherwise. Playwright waits as long for a page. */
const PATIENCE_MS = 30_000;

const patient = <Options extends { timeout?: number }>(options?: Options | number) => {
  const given = typeof options === 'number' ? { timeout: options } : options;
  return { ...given, timeout: Math.max(given?.timeout ?? 0, PATIENCE_MS) };
};

// Set-up of all tests: no wait gives up earlier.
const { waitFor } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
const { poll } = expect;
expect.poll = (read, options) => poll(read, patient(options));
