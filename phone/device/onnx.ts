import { randomUUID } from 'node:crypto';
import { rm, stat } from 'node:fs/promises';
import { NOT_LOADED, type Onnx } from '../ports/onnx.ts';
import type { DeviceContext } from './context.ts';
import type { ClassifierThread } from './onnx/classifier/classifier.worker.ts';
import type { OnnxThread } from './onnx/onnx.worker.ts';
import { WorkerThread } from './shared/WorkerThread.ts';
import { watchGrowth } from './shared/watchGrowth.ts';

/** Numbers of four bytes become one. */
const CONVERTED_SHARE = 1 / 4;

export function createOnnx({ places, page, onClose }: DeviceContext): Onnx {
  const thread = new WorkerThread<OnnxThread>('onnx.worker');
  const end = () => thread.end();
  // Whoever loaded the models is gone.
  page.on('detached', () => void end());
  onClose(end);
  return {
    async createSession(model, { executionProviders = [] } = {}) {
      const id = randomUUID();
      const file = typeof model === 'string' ? await places.realFile(model) : model;
      try {
        await thread.call('load', id, file, executionProviders);
      } catch (error) {
        // Its own words name the machine's folders and the library's functions.
        console.warn('A model was not loaded:', error);
        throw new Error(`The model ${typeof model === 'string' ? model : ''} is damaged. Try to install it again.`);
      }
      return { id };
    },
    async run({ id }, inputs, { first = {} } = {}) {
      if (!thread.isRunning) throw new Error(NOT_LOADED);
      return thread.call('run', id, inputs, first);
    },
    async convertClassifier(weights, model, onProgress) {
      const source = await places.realFile(weights);
      const target = await places.realBelowRoot(model);
      const growing = places.growing();
      const stopWatching = watchGrowth(growing, (await stat(source)).size * CONVERTED_SHARE, onProgress);
      const converter = new WorkerThread<ClassifierThread>('classifier.worker');
      try {
        await converter.call('convert', source, growing);
        await places.settle(growing, target);
      } catch (error) {
        await rm(growing, { force: true });
        throw error;
      } finally {
        stopWatching();
        await converter.end();
      }
    },
    async release({ id }) {
      if (thread.isRunning) await thread.call('release', id);
    },
  };
}
