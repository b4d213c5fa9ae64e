/** A device that is stopped while a model is running. The process must end by itself without an error. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createDevice } from '../../phone/device/device.ts';
import { FLOAT, node, onnxFile, tensor, value } from '../../phone/device/onnx/onnxFile.ts';

const SIDE = 1024;
const ROWS = 4096;

const dataFolder = await mkdtemp(join(tmpdir(), 'veyra-quit-'));
const device = await createDevice({ dataFolder, assetsFolder: resolve('app/assets'), checks: true, services: {} });
/**
 * Eight multiplications in a chain, x to "step 1" and on to "step 7" and y. Each takes 4096 × 1024
 * × 1024, about 4.3 billion, multiply-adds, so that the run is still busy when the timer fires.
 */
const slow = onnxFile({
  inputs: [value('x', FLOAT, [ROWS, SIDE])],
  outputs: [value('y', FLOAT, [ROWS, SIDE])],
  constants: [tensor('weights', FLOAT, [SIDE, SIDE], new Float32Array(SIDE * SIDE))],
  nodes: Array.from({ length: 8 }, (_, i) =>
    node('MatMul', [i ? `step ${i}` : 'x', 'weights'], [i === 7 ? 'y' : `step ${i + 1}`]),
  ),
});
const { onnx } = device.ports;
const session = await onnx?.createSession(slow);
if (!onnx || !session) throw new Error('This device runs no models');
const x = { type: 'float32', dims: [ROWS, SIDE], data: new Float32Array(ROWS * SIDE) } as const;
// Not awaited, because the device has to close during the run. The empty handler keeps a run that
// fails through this from becoming an unhandled rejection.
onnx.run(session, { x }, { first: { y: 1 } }).catch(() => {});
setTimeout(async () => {
  device.page.detach();
  await device.close();
  // The folder may go only after `close` has finished with it.
  await rm(dataFolder, { recursive: true });
  process.exit();
}, 100);
