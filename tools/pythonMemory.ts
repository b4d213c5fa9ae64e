import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { fileURLToPath } from 'node:url';
import type { Plugin } from 'vite';

const NAME = 'virtual:python-memory';
const program = fileURLToPath(new URL('pythonMemory.mjs', import.meta.url));
const interpreter = createRequire(import.meta.url).resolve('pyodide/package.json');

/** Provides the URL of the interpreter's memory snapshot. It is created once for each version of pyodide. */
export function pythonMemory(folder: string): Plugin {
  return {
    name: 'python-memory',
    resolveId: (id) => (id === NAME ? id : null),
    load(id) {
      if (id !== NAME) return null;
      const state = createHash('sha256').update(readFileSync(interpreter)).update(readFileSync(program)).digest('hex');
      const file = `${folder}/python-${state.slice(0, 8)}.memory`;
      mkdirSync(folder, { recursive: true });
      if (!existsSync(file)) execFileSync(process.execPath, [program, file], { stdio: 'inherit' });
      const asset = this.emitFile({ type: 'asset', name: 'python.memory', source: readFileSync(file) });
      return `export default import.meta.ROLLUP_FILE_URL_${asset};`;
    },
  };
}
