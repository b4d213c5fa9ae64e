import { writeFileSync } from 'node:fs';
import { loadPyodide } from 'pyodide';

// For the build: keeps the interpreter's memory as it is after its start, so that none of its later starts takes as long.
const options = { jsglobals: Object.create(null), env: { HOME: '/home/pyodide', _: 'python' }, _makeSnapshot: true };
const python = (await loadPyodide(options)) as unknown as { makeMemorySnapshot(): Uint8Array };
writeFileSync(process.argv[2] ?? '', python.makeMemorySnapshot());
process.exit();
