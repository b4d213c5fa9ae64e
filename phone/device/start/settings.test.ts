/*
 * Checks how switches, environment and settings file are combined, which file encodings are read,
 * and which input is refused. The tests write `settings.json` into the shared test device's data
 * folder, each replacing what the one before it left there.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { device } from '../../../tests/support/testDevice.ts';
import { readSettings } from './settings.ts';

const { dataFolder } = device.context.config;

it('lets switches win over the environment, and that over the settings file', async () => {
  await writeFile(join(dataFolder, 'settings.json'), '{"port": 1, "VEYRA_API_URL": "file", "COHERE_API_URL": "file"}');
  const environment = { VEYRA_DATA: dataFolder, VEYRA_PORT: '2', VEYRA_API_URL: 'environment' };
  // COHERE_API_URL is only in the file, so it comes from there, while the environment replaces the
  // file's VEYRA_API_URL.
  const services = { VEYRA_API_URL: 'environment', COHERE_API_URL: 'file' };
  expect(readSettings(['--port=3', '--checks'], environment)).toMatchObject({ port: 3, checks: true, services });
  expect(readSettings([], environment)).toMatchObject({ port: 2, open: true, checks: false });
  expect(readSettings(['--data', dataFolder], { VEYRA_PORT: '', VEYRA_DATA: '' })).toMatchObject({
    port: 1,
    dataFolder,
  });
});

it('reads a settings file as editors write it, and says when it holds no settings', async () => {
  const file = join(dataFolder, 'settings.json');
  await writeFile(file, '\uFEFF{"port": 7}');
  expect(readSettings(['--data', dataFolder], {}).port).toBe(7);
  // In this encoding the mark becomes the bytes FF FE, by which the reader recognises UTF-16.
  await writeFile(file, '\uFEFF{"port": 8}', 'utf16le');
  expect(readSettings(['--data', dataFolder], {}).port).toBe(8);
  // This is valid JSON, so parsing succeeds and only the check for an object refuses it.
  await writeFile(file, 'null');
  expect(() => readSettings(['--data', dataFolder], {})).toThrow(`${file} must hold a JSON object`);
});

it.each([
  [['--prt', '3'], 'Unknown switch --prt'],
  [['--port'], '--port needs a value'],
  [['--data', '--checks'], '--data needs a value'],
  [['--port', 'abc'], 'must be a number'],
])('refuses %j', (switches, message) => {
  expect(() => readSettings(switches, {})).toThrow(message);
});
