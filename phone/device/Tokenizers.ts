/*
 * Passes texts to a worker thread, together with the real path of the tokenizer file. Three of the
 * methods share one operation, because the file itself determines how a text is split; only
 * SentencePiece files need another.
 */
import type { Path } from '../ports/paths.ts';
import type { Tokenizers } from '../ports/Tokenizers.ts';
import type { DeviceContext } from './context.ts';
import { WorkerThread } from './shared/WorkerThread.ts';
import type { TokenizersThread } from './Tokenizers/tokenizers.worker.ts';

export function createTokenizers({ appPaths, page, onClose }: DeviceContext): Tokenizers {
  const thread = new WorkerThread<TokenizersThread>('tokenizers.worker');
  // Parsed files live in the thread, so they go with it.
  const end = () => thread.end();
  // A large vocabulary takes 200 MB, which nobody needs without a page.
  page.on('detached', () => void end());
  onClose(end);
  const tokenizeBy = (operation: keyof TokenizersThread) => async (file: Path, text: string) =>
    thread.call(operation, await appPaths.realFile(file), text);
  const tokenize = tokenizeBy('tokenize');
  return {
    tokenizeBgeM3: tokenize,
    tokenizeBgeSmallEn: tokenize,
    tokenizeRoberta: tokenize,
    tokenizeSentencePiece: tokenizeBy('tokenizeSentencePiece'),
  };
}
