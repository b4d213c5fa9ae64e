// Writes a snapshot of the Python interpreter's memory after its start. Browsers start faster from it.
import { writeFileSync } from 'node:fs';
import { loadPyodide } from 'pyodide';

const python = await loadPyodide({
  jsglobals: Object.create(null),
  env: { HOME: '/home/pyodide', _: 'python' },
  _makeSnapshot: true,
});
// Modules that every start imports.
python.runPython('import asyncio, atexit, importlib, linecache, random, shutil, sys, time, traceback, zipfile');
writeFileSync(process.argv[2], python.makeMemorySnapshot());
process.exit();
