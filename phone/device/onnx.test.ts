/*
 * Loads a tiny graph built here, which returns whole numbers and their halves, and checks sessions
 * from creation to release. Some end by `release`, others with their page, and running them later
 * has to fail with a clear message. The last test starts a process of its own, because it is about
 * quitting.
 */
import { spawnSync } from 'node:child_process';
import { mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { FLOAT, INT64, node, onnxFile, tensor, value } from './onnx/onnxFile.ts';

/** Each whole number, and its half. */
const halves = onnxFile({
  inputs: [value('x', INT64, [1, 'n'])],
  outputs: [value('same', INT64, [1, 'n']), value('half', FLOAT, [1, 'n'])],
  constants: [tensor('two', FLOAT, [1], [2])],
  nodes: [
    node('Identity', ['x'], ['same']),
    node('Cast', ['x'], ['number'], { to: { int: FLOAT } }),
    node('Div', ['number', 'two'], ['half']),
  ],
});
const x = { type: 'int64', dims: [1, 3], data: [1, 2, 5] } as const;

test('A model runs from a file or from its bytes, and sends no more than was asked for', async () => {
  await phone.files.writeBytes('/documents/halves.onnx', halves);
  const fromFile = await phone.onnx.createSession('/documents/halves.onnx', { executionProviders: ['nnapi', 'cpu'] });
  const fromBytes = await phone.onnx.createSession(halves);
  expect(await phone.onnx.run(fromFile, { x })).toEqual({
    same: { dims: [1, 3], data: [1, 2, 5] },
    half: { dims: [1, 3], data: Float32Array.of(0.5, 1, 2.5) },
  });
  // `first` names the outputs wanted and how many values of each. The data shrinks to two numbers,
  // while `dims` keeps the full shape.
  const { half } = await phone.onnx.run(fromBytes, { x }, { first: { half: 2 } });
  expect(half).toEqual({ dims: [1, 3], data: Float32Array.of(0.5, 1) });
});

test('A model that was released, or went with the page, is not loaded', async () => {
  const released = await phone.onnx.createSession(halves);
  await phone.onnx.release(released);
  // Releasing twice is allowed.
  await phone.onnx.release(released);
  await expect(phone.onnx.run(released, { x })).rejects.toThrow('Model is not loaded');

  const left = await phone.onnx.createSession(halves);
  // Ends the thread that holds the models, so this one goes without being released.
  device.page.detach();
  await expect(phone.onnx.run(left, { x })).rejects.toThrow('Model is not loaded');

  const warn = vi.spyOn(console, 'warn');
  const loading = phone.onnx.createSession(halves);
  device.page.detach();
  await expect(loading).rejects.toThrow('The work was ended.');
  // A warning would mean that the interrupted load was taken for a damaged model.
  expect(warn).not.toHaveBeenCalled();
});

// The two paths fail while they are resolved and keep their own message. The bytes get as far as
// the worker, and their error is replaced by one that contains `model`.
test.each([
  ['a missing file', '/documents/none.onnx', 'none.onnx does not exist'],
  ['a file outside', '/documents/../secret', 'outside'],
  ['a file that is no model', Uint8Array.of(1, 2, 3), /protobuf|parse|model/i],
])('%s fails and says so', async (_, model, message) => {
  await expect(phone.onnx.createSession(model)).rejects.toThrow(message);
});

test('Whoever quits while a model computes leaves in peace, and nothing is kept for the maker of its library', async () => {
  const args = ['--import', 'tsx', 'tests/support/quitWhileComputing.ts'];
  const caches = await mkdtemp(join(tmpdir(), 'veyra-'));
  // An empty folder as cache, so that whatever the library stores there can be seen below.
  const env = { ...process.env, XDG_CACHE_HOME: caches };
  const { status, signal, stderr } = spawnSync(process.execPath, args, { encoding: 'utf8', env });
  // A crash while quitting would show as a signal or on `stderr`.
  expect({ status, signal, stderr }).toEqual({ status: 0, signal: null, stderr: '' });
  expect(await readdir(caches)).toEqual([]);
  await rm(caches, { recursive: true });
});
