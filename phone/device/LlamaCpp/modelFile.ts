import { open } from 'node:fs/promises';
import {
  type GgufFileInfo,
  GgufFileType,
  GgufInsights,
  InsufficientMemoryError,
  type Llama,
  type LlamaModelOptions,
  readGgufFileInfo,
} from 'node-llama-cpp';
import { MODEL_FAILED, OUT_OF_MEMORY } from './protocol.ts';

/** The app looks for these names. */
const OLD_KINDS: Partial<Record<number, string>> = {
  [GgufFileType.MOSTLY_Q4_0_4_4]: 'Q4_0_4_4',
  [GgufFileType.MOSTLY_Q4_0_4_8]: 'Q4_0_4_8',
  [GgufFileType.MOSTLY_Q4_0_8_8]: 'Q4_0_8_8',
};

/** Says in words that help why a model could not be loaded. */
export async function explainFailure(llama: Llama, file: string, error: unknown): Promise<string> {
  if (isMemoryFailure(error)) return OUT_OF_MEMORY;
  return `${MODEL_FAILED}: ${await reasonOf(llama, file, error)}`;
}

export function isMemoryFailure(error: unknown): boolean {
  return error instanceof InsufficientMemoryError || /bad_alloc|out of memory/i.test(String(error));
}

async function reasonOf(llama: Llama, file: string, error: unknown): Promise<string> {
  const magic = await firstBytes(file);
  if (magic === undefined) return 'the model file does not exist';
  if (magic !== 'GGUF') return 'this is no GGUF file';
  const info = await readInfo(file).catch(() => undefined);
  const oldKind = OLD_KINDS[info?.metadata.general.file_type ?? -1];
  if (oldKind) return `${oldKind} is an old format that is no longer supported`;
  if (info && !(await GgufInsights.from(info, llama)).isSupportedByLlamaCpp) {
    return `models of the kind "${info.metadata.general.architecture}" are not supported`;
  }
  if (!info || (await isCutShort(file, info))) return 'the file is damaged or was not downloaded completely';
  return error instanceof Error ? error.message : String(error);
}

const readInfo = (file: string) => readGgufFileInfo(file, { sourceType: 'filesystem', logWarnings: false });

async function firstBytes(file: string): Promise<string | undefined> {
  const handle = await open(file).catch(() => undefined);
  if (!handle) return undefined;
  const { buffer, bytesRead } = await handle.read(Buffer.alloc(4), 0, 4, 0).finally(() => handle.close());
  return buffer.toString('latin1', 0, bytesRead);
}

async function isCutShort(file: string, info: GgufFileInfo): Promise<boolean> {
  const handle = await open(file);
  const { size } = await handle.stat().finally(() => handle.close());
  return (info.tensorInfo ?? []).some((tensor) => tensor.filePart === 1 && Number(tensor.fileOffset) >= size);
}

/**
 * Settings for a context that is so many times longer than the model learned.
 * A whole number would be passed as an integer, which is silently ignored, hence the fraction.
 */
export async function longerContext(file: string, stretch: number): Promise<LlamaModelOptions['metadataOverrides']> {
  if (stretch <= 1) return undefined;
  const { metadata, architectureMetadata } = await readInfo(file);
  const original_context_length = architectureMetadata.context_length;
  const scaling = { type: 'yarn', factor: stretch + 0.00001, original_context_length };
  return { [metadata.general.architecture]: { rope: { scaling } } } as LlamaModelOptions['metadataOverrides'];
}

/** What the group-attention setting asks for. A factor that doesn't divide the width is off. */
export function stretchOf(factor: number, width: number): number {
  return factor > 1 && width % factor === 0 ? factor : 1;
}
