import type { Path } from './paths.ts';

/** 1024 numbers. */
export type Vector = Float32Array | readonly number[];

export interface SimilarEntry {
  /** From -1 to 1, larger is closer; 0 for a vector of zeros. */
  score: number;
  embedding: { metadata: Record<string, unknown> };
}

/**
 * Vectors with what they stand for: JSON text of an object. Each store is one file, `folder/store.vvdb`, and whoever
 * drops or replaces that file drops or replaces the store. Without a file it is empty.
 */
export interface Vvdb {
  /** At once visible to the other operations, but lost with the device until `saveToDisk`. */
  saveEmbeddings(folder: Path, store: string, vector: Vector, metadata: string): Promise<void>;
  saveToDisk(folder: Path, store: string): Promise<void>;
  /** Whether an entry has exactly these members, in any order. */
  exists(folder: Path, store: string, metadata: string): Promise<boolean>;
  /** At most `n`, the closest first. */
  queryTopNSimilar(folder: Path, store: string, vector: Vector, n: number): Promise<SimilarEntry[]>;
  /** Removes all entries that have at least these members. Lasts from `saveToDisk` on. */
  deleteEmbeddingsByMetadata(folder: Path, store: string, metadata: string): Promise<void>;
}
