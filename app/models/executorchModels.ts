/*
 * Builds two fixed lists of downloadable models, in which a model has one entry for each chip that
 * it was compiled for.
 */
import { DOWNLOAD_STORE } from '../config/services.ts';

/** A model that is compiled for the NPU of one chip. */
export interface ExecutorchModelEntry {
  /** In bytes. */
  size: number;
  download_link: string;
  required_soc: string;
}

/**
 * Expands one model into an entry per chip. 'gemma3-1b' with ['SM8750'] gives a single entry,
 * whose link ends in "gemma3-1b.SM8750.pte". The chip is part of the file name, so its spelling
 * must match the uploaded file. All entries of a call share one size.
 */
const compiled = (model: string, size: number, chips: string[]): ExecutorchModelEntry[] =>
  chips.map((chip) => ({
    size,
    download_link: `${DOWNLOAD_STORE}/models/${model}.${chip}.pte`,
    required_soc: chip,
  }));

export const EXECUTORCH_LLM_MODELS: readonly ExecutorchModelEntry[] = [
  ...compiled('Llama-3.2-3B-Instruct', 2454715916, ['SM8850', 'SM8750', 'SM8650']),
  ...compiled('Qwen-3-1.7B', 2400000000, ['SM8850', 'SM8750', 'SM8650']),
  ...compiled('phi-4-mini-instruct-kv', 3680000000, ['SM8850', 'SM8750', 'SM8650']),
  ...compiled('gemma3-1b', 1170000000, ['SM8750']),
];

export const COMMUNITY_EXECUTORCH_LLM_MODELS: readonly ExecutorchModelEntry[] = compiled(
  'Impish_Llama_3B-kv',
  2705767700,
  ['SM8750', 'SM8650'],
);
