// Writes a snapshot of the Python interpreter's memory after its start. Browsers start faster from it.
import { renameSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { loadPyodide } from 'pyodide';

const python = await loadPyodide({
  // It would find its files by itself, but not in a folder like "veyra-main (1)".
  indexURL: fileURLToPath(new URL('.', import.meta.resolve('pyodide'))),
  jsglobals: Object.create(null),
  env: { HOME: '/home/pyodide', _: 'python' },
  _makeSnapshot: true,
});
// Modules that every start imports.
python.runPython('import asyncio, atexit, importlib, linecache, random, shutil, sys, time, traceback, zipfile');
// Renamed at the end, so that an interrupted build leaves no incomplete file.
const [, , file] = process.argv;
writeFileSync(`${file}.new`, python.makeMemorySnapshot());
renameSync(`${file}.new`, file);
process.exit();
