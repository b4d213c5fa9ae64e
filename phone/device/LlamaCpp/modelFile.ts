import { open, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import {
  GgufFileType,
  GgufInsights,
  InsufficientMemoryError,
  type Llama,
  type LlamaModelOptions,
  readGgufFileInfo,
} from 'node-llama-cpp';
import { checkHeader } from './chatTemplate.ts';
import { MODEL_FAILED, OUT_OF_MEMORY } from './protocol.ts';

/** Names that the app expects. */
const OLD_KINDS: Partial<Record<number, string>> = {
  [GgufFileType.MOSTLY_Q4_0_4_4]: 'Q4_0_4_4',
  [GgufFileType.MOSTLY_Q4_0_4_8]: 'Q4_0_4_8',
  [GgufFileType.MOSTLY_Q4_0_8_8]: 'Q4_0_8_8',
};

const NO_MEMORY = /bad_alloc|out of memory|insufficient memory|failed to allocate/i;

/** Explains to the user why a model could not be loaded. */
export async function explainFailure(llama: Llama, file: string, error: unknown): Promise<string> {
  if (isMemoryFailure(error)) return OUT_OF_MEMORY;
  return `${MODEL_FAILED}: ${await reasonOf(llama, file, error)}`;
}

export function isMemoryFailure(error: unknown): boolean {
  return error instanceof InsufficientMemoryError || NO_MEMORY.test(String(error));
}

async function reasonOf(llama: Llama, file: string, error: unknown): Promise<string> {
  const magic = await firstBytes(file);
  if (magic === undefined) return 'the model file does not exist';
  if (magic !== 'GGUF') return 'this is no GGUF file';
  const info = await checkHeader(file)
    .then(() => readInfo(file))
    .catch(() => undefined);
  const general = info?.metadata.general;
  const oldKind = OLD_KINDS[general?.file_type ?? -1];
  if (oldKind) return `${oldKind} is an old format that is no longer supported`;
  const insights = info && general && (await GgufInsights.from(info, llama).catch(() => undefined));
  if (insights && !insights.isSupportedByLlamaCpp) {
    return `models of the kind "${general.architecture}" are not supported`;
  }
  if (!insights || (await isCutShort(file, insights))) {
    // Large models are often split. The library finds the other files by their names.
    const [, start, count] = /^(.+-)\d{5}-of-(\d{5})\.gguf$/.exec(basename(file)) ?? [];
    return start
      ? `it consists of ${Number(count)} files. Add them all, and choose "${start}00001-of-${count}.gguf"`
      : 'the file is damaged or was not downloaded completely';
  }
  return error instanceof Error ? error.message : String(error);
}

const readInfo = (file: string) => readGgufFileInfo(file, { sourceType: 'filesystem', logWarnings: false });

async function firstBytes(file: string): Promise<string | undefined> {
  const handle = await open(file).catch(() => undefined);
  if (!handle) return undefined;
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(4), 0, 4, 0).finally(() => handle.close());
  return buffer.toString('latin1', 0, bytesRead);
}

async function isCutShort(file: string, { ggufFileInfo, modelSize }: GgufInsights): Promise<boolean> {
  const { size } = await stat(file);
  const { tensorInfo = [], splicedParts } = ggufFileInfo;
  const starts = tensorInfo.filter(({ filePart }) => filePart === 1).map(({ fileOffset }) => Number(fileOffset));
  // Unknown for a model that is split into several files.
  const end = splicedParts === 1 ? (starts[0] ?? 0) + modelSize : 0;
  return end > size || starts.some((start) => start >= size);
}

/**
 * Settings for a context that is `stretch` times longer than the model was trained for. The value needs a fraction,
 * because integers are silently ignored.
 */
export async function longerContext(file: string, stretch: number): Promise<LlamaModelOptions['metadataOverrides']> {
  if (stretch <= 1) return undefined;
  const { metadata, architectureMetadata } = await readInfo(file);
  const original_context_length = architectureMetadata.context_length;
  const scaling = { type: 'yarn', factor: stretch + 0.00001, original_context_length };
  return { [metadata.general.architecture]: { rope: { scaling } } } as LlamaModelOptions['metadataOverrides'];
}

/** The factor of the group-attention setting. 1 (off) if it doesn't divide the width. */
export function stretchOf(factor: number, width: number): number {
  return factor > 1 && width % factor === 0 ? factor : 1;
}
