/*
 * Asks the platform itself whether the processor has a feature: a word search in /proc/cpuinfo on
 * Linux, a sysctl query on macOS. Other platforms and failed lookups count as no.
 */
import { execFile } from 'node:child_process';
import { readFile } from 'node:fs/promises';
import { promisify } from 'node:util';

/** Processor features that speed up models on ARM: their names on Linux and macOS. */
const FEATURES = {
  dotProduct: { linux: 'asimddp', darwin: 'hw.optional.arm.FEAT_DotProd' },
  i8mm: { linux: 'i8mm', darwin: 'hw.optional.arm.FEAT_I8MM' },
};

export async function processorHas(feature: keyof typeof FEATURES): Promise<boolean> {
  const { linux, darwin } = FEATURES[feature];
  try {
    // The word boundaries keep "i8mm" from matching inside a longer name such as "svei8mm".
    if (process.platform === 'linux') return new RegExp(`\\b${linux}\\b`).test(await readFile('/proc/cpuinfo', 'utf8'));
    if (process.platform !== 'darwin') return false;
    const { stdout } = await promisify(execFile)('sysctl', ['-n', darwin]);
    return stdout.trim() === '1';
  } catch {
    return false;
  }
}
