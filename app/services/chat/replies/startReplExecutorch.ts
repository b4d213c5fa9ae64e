/*
 * Starts a chat loop in Executorch. The model's path decides the tokenizer and the model kind;
 * both are checked before the start is handed to `startLater`. An unusable model therefore rejects
 * at the caller, while a failing start is told to the user afterwards.
 */
import type { ExecutorchKind } from '../../../../phone/ports/Executorch.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../../config/folders.ts';
import type { SamplerPreset } from '../../../models/User.ts';
import type { NativeChatService } from './NativeChatService.ts';
import { startLater } from './startLater.ts';

/** Recognises a model by its file name. The first match counts. */
const MODELS: { name: RegExp; tokenizer: string; kind: ExecutorchKind }[] = [
  { name: /gemma[-_ ]?2b/i, tokenizer: 'gemma_tokenizer.model', kind: 'gemma' },
  { name: /gemma[-_ ]?3/i, tokenizer: 'gemma3_tokenizer.model', kind: 'gemma3' },
  { name: /qwen[-_ ]?3/i, tokenizer: 'qwen_tokenizer.json', kind: 'qwen3' },
  { name: /phi-4-mini/i, tokenizer: 'phi_tokenizer.json', kind: 'phi_4_mini' },
];
const LLAMA_3 = /llama[-_ ]?3|l3/i;

function kindOf(modelPath: string): { tokenizer: string; kind?: ExecutorchKind } {
  // The patterns search the whole path, in the order of the list: "qwen3-1.7b.pte" gives
  // `qwen_tokenizer.json` and 'qwen3'.
  const known = MODELS.find(({ name }) => name.test(modelPath));
  // "Llama-3.2-1B.pte" gets the kind 'llama3'. A name like "mistral.pte" gets the same tokenizer
  // but no kind, which `startReplExecutorch` refuses.
  if (!known) return { tokenizer: 'llama_tokenizer.model', kind: LLAMA_3.test(modelPath) ? 'llama3' : undefined };
  // A name with both gets Phi's tokenizer, but the kind of Llama 3.
  return known.kind === 'phi_4_mini' && LLAMA_3.test(modelPath) ? { ...known, kind: 'llama3' } : known;
}

export async function startReplExecutorch(
  engine: NativeChatService,
  start: { modelPath: string; fullPrompt: string; samplerPreset: SamplerPreset },
): Promise<void> {
  const { modelPath, fullPrompt, samplerPreset } = start;
  const { tokenizer, kind } = kindOf(modelPath);
  const tokenizerFile = `${APP_DATA_PATH}/executorch/${tokenizer}`;
  // Checked first, so a missing tokenizer is reported even when the kind is unknown too.
  if (!(await phone.files.exists(tokenizerFile))) {
    throw new Error('Tokenizer model not found. Please make sure you are using a supported PTE model.');
  }
  if (!kind) {
    throw new Error('Unsupported model for Executorch. Please make sure you are using a supported PTE model.');
  }
  startLater(engine, () =>
    phone.Executorch.repl_start(
      modelPath,
      tokenizerFile,
      kind,
      fullPrompt,
      samplerPreset.maxResponseLength,
      engine.run,
    ),
  );
}
