import { stat } from 'node:fs/promises';
import type { LlamaModel } from 'node-llama-cpp';
import { backendFor } from './backend.ts';
import { checkHeader } from './chatTemplate.ts';
import { explainFailure, longerContext } from './modelFile.ts';
import type { Devices } from './protocol.ts';

/** Unused models stay loaded for this time, so that the next chat starts at once. */
const KEPT_MS = 3_000;

/** A model's file as it was before loading: another one may take its name. */
export interface ModelFile {
  file: string;
  size: number;
  modified: number;
}

export interface ModelChoice extends ModelFile {
  devices: Devices;
  /** How many times longer than trained the context may be. Accepts any loaded model if undefined. */
  stretch?: number;
  /** Only used by the call that loads the file. */
  gpuLayers?: number;
  memoryMapping?: boolean;
}

interface LoadedModel {
  choice: ModelChoice;
  model: Promise<LlamaModel>;
  loading: AbortController;
  users: number;
  unload?: NodeJS.Timeout;
}

/** Nothing is known of a deleted file, which another chat may still use. */
export async function identifyModel(file: string): Promise<ModelFile> {
  const { size, mtimeMs } = await stat(file).catch(() => ({ size: 0, mtimeMs: 0 }));
  return { file, size, modified: Math.round(mtimeMs) };
}

const loaded = new Set<LoadedModel>();
/** Resolves when the memory of closed models is free. New models are loaded after that. */
let unloading: Promise<unknown> = Promise.resolve();

/** Loads a model file once for all callers with the same settings. Each caller must release it. */
export async function acquireModel(
  choice: ModelChoice,
  signal: AbortSignal,
  onProgress: (fraction: number) => void,
): Promise<{ model: LlamaModel; release: () => void }> {
  // A chat that was closed already would wait for its own end.
  signal.throwIfAborted();
  // Waits only for models that were closed before this call.
  await unloading;
  signal.throwIfAborted();
  const entry = [...loaded].find((other) => serves(other.choice, choice)) ?? beginLoading(choice, onProgress);
  clearTimeout(entry.unload);
  entry.users++;
  const giveUp = () => {
    if (entry.users > 1) return;
    // If loading is aborted, other calls must load the model again.
    loaded.delete(entry);
    delayLoadsUntil(entry.model);
    entry.loading.abort();
  };
  signal.addEventListener('abort', giveUp);
  const release = () => {
    entry.users--;
    if (entry.users === 0) entry.unload = setTimeout(() => unload(entry), KEPT_MS);
  };
  try {
    const model = await entry.model;
    return { model, release };
  } catch (error) {
    loaded.delete(entry);
    throw error;
  } finally {
    signal.removeEventListener('abort', giveUp);
  }
}

function serves(there: ModelChoice, wanted: ModelChoice): boolean {
  const fits = wanted.stretch === undefined || (there.stretch ?? 1) === wanted.stretch;
  const isReplaced = wanted.size > 0 && (there.size !== wanted.size || there.modified !== wanted.modified);
  return fits && !isReplaced && there.file === wanted.file && there.devices === wanted.devices;
}

function beginLoading(choice: ModelChoice, onProgress: (fraction: number) => void): LoadedModel {
  const loading = new AbortController();
  const entry: LoadedModel = { choice, model: load(choice, loading.signal, onProgress), loading, users: 0 };
  loaded.add(entry);
  return entry;
}

/** Models are loaded only after `closing` has settled, because that frees memory. */
export function delayLoadsUntil(closing: Promise<unknown>): void {
  unloading = Promise.all([unloading, closing.catch(() => {})]);
}

async function load(
  choice: ModelChoice,
  loadSignal: AbortSignal,
  onLoadProgress: (fraction: number) => void,
): Promise<LlamaModel> {
  await Promise.all([...loaded].filter(({ users }) => users === 0).map(unload));
  const llama = await backendFor(choice.devices);
  try {
    await checkHeader(choice.file);
    return await llama.loadModel({
      modelPath: choice.file,
      gpuLayers: choice.gpuLayers,
      useMmap: choice.memoryMapping,
      metadataOverrides: await longerContext(choice.file, choice.stretch ?? 1),
      loadSignal,
      onLoadProgress,
    });
  } catch (error) {
    throw new Error(await explainFailure(llama, choice.file, error));
  }
}

async function unload(entry: LoadedModel): Promise<void> {
  clearTimeout(entry.unload);
  if (!loaded.delete(entry)) return;
  const gone = entry.model.then((model) => model.dispose()).catch(() => {});
  delayLoadsUntil(gone);
  await gone;
}
