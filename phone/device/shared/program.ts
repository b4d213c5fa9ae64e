import { type ChildProcess, type ForkOptions, fork } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { createRequire } from 'node:module';
import { basename, dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { Worker } from 'node:worker_threads';

/** The error of pending calls when the device ends a program on purpose. */
export const WORK_ENDED = 'The work was ended.';

const HERE = dirname(fileURLToPath(import.meta.url));

/** Starts a program of the device, such as "llama.child", in a new process. */
export function startProgram(name: string, options: ForkOptions = {}): ChildProcess {
  const { file, execArgv } = programFile(name);
  return fork(file, { ...options, execArgv });
}

/** Starts a program of the device in a new thread. */
export function startThread(name: string): Worker {
  const { file, execArgv } = programFile(name);
  if (execArgv.length === 0) return new Worker(file);
  // Threads ignore the loader argument, so the loader is registered in the code.
  const source = JSON.stringify(pathToFileURL(file).href);
  return new Worker(`import('tsx/esm/api').then(({ register }) => { register(); return import(${source}); })`, {
    eval: true,
  });
}

/**
 * The file of a program and the arguments to run it. When the device runs from its sources, this is a TypeScript file.
 */
export function programFile(name: string): { file: string; execArgv: string[] } {
  const built = [HERE, dirname(HERE)].map((folder) => join(folder, `${name}.js`)).find(existsSync);
  if (built) return { file: built, execArgv: [] };
  const device = dirname(HERE);
  const source = readdirSync(device, { recursive: true, encoding: 'utf8' }).find(
    (file) => basename(file) === `${name}.ts`,
  );
  if (!source) throw new Error(`The device has no program "${name}".`);
  const loader = createRequire(import.meta.url).resolve('tsx');
  return { file: join(device, source), execArgv: ['--import', pathToFileURL(loader).href] };
}
