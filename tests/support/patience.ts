import { expect, vi } from 'vitest';

/** Timeout for operations that are usually fast, for slow and busy machines. Only what fails takes so long. */
const PATIENCE_MS = 60_000;

const patient = <Options extends { timeout?: number }>(options?: Options | number) => {
  const given = typeof options === 'number' ? { timeout: options } : options;
  return { ...given, timeout: Math.max(given?.timeout ?? 0, PATIENCE_MS) };
};

// Setup of all tests: sets the minimum timeout.
const { waitFor } = vi;
vi.waitFor = (callback, options) => waitFor(callback, patient(options));
const { poll } = expect;
expect.poll = (read, options) => poll(read, patient(options));
