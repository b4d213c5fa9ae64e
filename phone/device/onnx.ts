/*
 * Passes work on models to worker threads and keeps paths and error messages on this side.
 * Sessions share one thread, which holds the models under random ids and ends with the page or the
 * device, so an id is worthless after that. A conversion has a thread of its own, which ends with
 * it.
 */
import { randomUUID } from 'node:crypto';
import { rm, stat } from 'node:fs/promises';
import { NOT_LOADED, type Onnx } from '../ports/onnx.ts';
import { errorText } from '../ports/WireEndpoint.ts';
import type { DeviceContext } from './context.ts';
import type { ClassifierThread } from './onnx/classifier/classifier.worker.ts';
import type { OnnxThread } from './onnx/onnx.worker.ts';
import { requireOnnxRuntime } from './shared/onnxRuntime.ts';
import { WORK_ENDED } from './shared/program.ts';
import { WorkerThread } from './shared/WorkerThread.ts';
import { watchGrowth } from './shared/watchGrowth.ts';

/** The converted weights take one byte instead of four. */
const CONVERTED_SHARE = 1 / 4;

export function createOnnx({ appPaths, page, onClose }: DeviceContext): Onnx {
  const thread = new WorkerThread<OnnxThread>('onnx.worker');
  const end = () => thread.end();
  // Models are loaded for one page.
  page.on('detached', () => void end());
  onClose(end);
  return {
    async createSession(model, { executionProviders = [] } = {}) {
      requireOnnxRuntime();
      const id = randomUUID();
      // Outside the `try`, so a missing or forbidden path keeps its own message instead of being
      // called damaged.
      const file = typeof model === 'string' ? await appPaths.realFile(model) : model;
      try {
        await thread.call('load', id, file, executionProviders);
      } catch (error) {
        // The page was closed while the model was loading.
        if (errorText(error) === WORK_ENDED) throw error;
        // The library's message isn't suitable for users.
        console.warn('A model was not loaded:', error);
        throw new Error(`The model ${typeof model === 'string' ? model : ''} is damaged. Try to install it again.`);
      }
      return { id };
    },
    async run({ id }, inputs, { first = {} } = {}) {
      // Models live in the thread, so without it no id can be known.
      if (!thread.isRunning) throw new Error(NOT_LOADED);
      return thread.call('run', id, inputs, first);
    },
    async convertClassifier(weights, model, onProgress) {
      const source = await appPaths.realFile(weights);
      const target = await appPaths.realBelowRoot(model);
      const temporary = appPaths.temporary();
      // Progress is judged by size: from 400 MB of weights, 100 MB are expected.
      const stopWatching = watchGrowth(temporary, (await stat(source)).size * CONVERTED_SHARE, onProgress);
      const converter = new WorkerThread<ClassifierThread>('classifier.worker');
      try {
        await converter.call('convert', source, temporary);
        // Comes after the conversion, so a failed one leaves at most the temporary file, which is
        // removed below.
        await appPaths.commit(temporary, target);
      } catch (error) {
        // `force`, because the conversion may fail before the file exists.
        await rm(temporary, { force: true });
        throw error;
      } finally {
        stopWatching();
        await converter.end();
      }
    },
    async release({ id }) {
      // Without the thread the model is gone already.
      if (thread.isRunning) await thread.call('release', id);
    },
  };
}
