import type { Path } from './paths.ts';

/** Has 1024 numbers. */
export type Vector = Float32Array | readonly number[];

export interface SimilarEntry {
  /** From -1 to 1, higher is more similar. 0 for a zero vector. */
  score: number;
  embedding: { metadata: Record<string, unknown> };
}

/** Entries whose metadata has one of these texts as this property. */
export interface Among {
  property: string;
  values: readonly string[];
}

/**
 * Stores vectors with metadata (a JSON object as text). Each store is one file, `folder/store.vvdb`, which can be
 * deleted or replaced at any time. Without a file, the store is empty.
 */
export interface Vvdb {
  /** Other operations see the entry immediately, but it is only saved by `saveToDisk`. */
  saveEmbeddings(folder: Path, store: string, vector: Vector, metadata: string): Promise<void>;
  saveToDisk(folder: Path, store: string): Promise<void>;
  /** Whether there is an entry with exactly this metadata. The order of properties doesn't matter. */
  exists(folder: Path, store: string, metadata: string): Promise<boolean>;
  /** At most `n` entries, most similar first. */
  queryTopNSimilar(folder: Path, store: string, vector: Vector, n: number, among?: Among): Promise<SimilarEntry[]>;
  /** Removes all entries whose metadata contains these properties. Saved by `saveToDisk`. */
  deleteEmbeddingsByMetadata(folder: Path, store: string, metadata: string): Promise<void>;
}
