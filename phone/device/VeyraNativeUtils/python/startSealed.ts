import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, resolve } from 'node:path';
import { pathToFileURL } from 'node:url';
import { programFile } from '../../shared/program.ts';

const require = createRequire(import.meta.url);
/** `--permission` since it is no longer an experiment. */
const PERMISSION = process.allowedNodeEnvironmentFlags.has('--permission')
  ? '--permission'
  : '--experimental-permission';

interface Program {
  text: string;
  /** The interpreter's memory after its start, where the build has kept it. */
  memory: string[];
}

let program: Program | undefined;

/**
 * Starts the interpreter in a process without any rights but to read itself and its packages: no writing, no other
 * file, no process, no environment, no JavaScript made from text. Its program comes with the call.
 */
export function startSealed(packages: string): ChildProcess {
  program ??= readProgram();
  const { text, memory } = program;
  const library = dirname(require.resolve('pyodide'));
  const flags = [
    PERMISSION,
    ...[`${library}/*`, `${packages}/*`, ...memory].map((readable) => `--allow-fs-read=${readable}`),
    '--disallow-code-generation-from-strings',
    '--no-warnings',
    '--input-type=module',
  ];
  const args = [...flags, '--eval', text, pathToFileURL(`${library}/pyodide.mjs`).href, ...memory];
  return spawn(process.execPath, args, { env: {}, stdio: ['ignore', 'pipe', 'pipe', 'ipc'] });
}

function readProgram(): Program {
  const { file, execArgv } = programFile('python.child');
  const isBuilt = execArgv.length === 0;
  const buildFolder = isBuilt ? dirname(file) : resolve(dirname(file), '../../../../dist/device');
  const memory = [`${buildFolder}/python.memory`].filter(existsSync);
  if (isBuilt) return { text: readFileSync(file, 'utf8'), memory };
  // In a run from the sources. The usual loader would need rights of its own.
  const { buildSync } = createRequire(require.resolve('tsx'))('esbuild');
  const options = { entryPoints: [file], bundle: true, format: 'esm', platform: 'node', write: false };
  return { text: buildSync(options).outputFiles[0].text, memory };
}
