/*
 * Keeps the opened stores of this thread and runs every operation through `use`, which finds the
 * store for a file and opens it when necessary. A store stays in memory between calls, with
 * entries that may not be saved yet.
 */
import { basename } from 'node:path';
import type { Among, SimilarEntry, Vector } from '../../ports/Vvdb.ts';
import { fileError } from '../shared/AppPaths.ts';
import { serveThread } from '../shared/serveThread.ts';
import { VectorStore } from './VectorStore.ts';

const stores = new Map<string, VectorStore>();

/** These operations are synchronous, so the file can't change between checking and using it. */
const operations = {
  add: (file: string, vector: Vector, metadata: string): void => use(file, (store) => store.add(vector, metadata)),
  /** `temporary` is the path of the incomplete file. */
  save: (file: string, temporary: string): void => use(file, (store) => store.save(temporary)),
  has: (file: string, metadata: string): boolean => use(file, (store) => store.has(metadata)),
  closest: (file: string, vector: Vector, count: number, among?: Among): SimilarEntry[] =>
    use(file, (store) => store.closest(vector, count, among)),
  remove: (file: string, metadata: string): void => use(file, (store) => store.remove(metadata)),
};

export type VvdbThread = typeof operations;

serveThread(operations);

function use<Result>(file: string, work: (store: VectorStore) => Result): Result {
  try {
    let store = stores.get(file);
    // True for a store not opened yet, and for one whose file was changed or deleted by others.
    // The file wins then: entries not yet saved are lost with the old store.
    if (!store?.isCurrent()) {
      store = VectorStore.open(file);
      stores.set(file, store);
    }
    return work(store);
  } catch (error) {
    throw fileError(error, basename(file));
  }
}
