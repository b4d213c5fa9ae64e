import { phone } from '../../../../phone/ports/phone.ts';
import { AGENTS_PATH, INTENT_MODEL_FILE } from '../../../config/folders.ts';
import { softmax } from '../../utils/numbers.ts';
import { OnnxModel, tokenRow } from '../../utils/OnnxModel.ts';
import { writtenLength } from '../../utils/text.ts';
import { INTENT, type Intent } from './INTENT.ts';

const PIECES_FILE = `${AGENTS_PATH}/sentencepiece.bpe.model`;
const MIN_TEXT_LENGTH = 10;
/** The model's limit, without the start and end tokens. */
const MAX_PIECES = 510;

const START = 0;
const END = 2;
const UNKNOWN = 3;

/** Finds out what the user wants with a message. */
export class IntentClassifier {
  private intentOnnxSession: Promise<OnnxModel> | null = null;

  /** Loads the model in advance. Errors are reported by `classify`. */
  prepare(): void {
    this.session().catch(() => {});
  }

  async classify(text: string): Promise<Intent | null> {
    if (writtenLength(text) < MIN_TEXT_LENGTH) return null;
    const model = await this.session();
    const ids = modelIds(await phone.Tokenizers.tokenizeSentencePiece(PIECES_FILE, text));
    const { logits } = await model.run({ input_ids: tokenRow(ids), attention_mask: tokenRow(ids.map(() => 1)) });
    const chances = softmax(Array.from((logits?.data ?? []) as ArrayLike<number>));
    return INTENT[chances.indexOf(Math.max(...chances))] ?? null;
  }

  async release(): Promise<void> {
    const model = await this.intentOnnxSession?.catch(() => null);
    await model?.release();
  }

  private session(): Promise<OnnxModel> {
    this.intentOnnxSession ??= OnnxModel.open(INTENT_MODEL_FILE, { executionProviders: ['cpu'] }).catch((error) => {
      // The next message tries again.
      this.intentOnnxSession = null;
      throw error;
    });
    return this.intentOnnxSession;
  }
}

/** The model's ids are one higher than those of the tokenizer file, except for "unknown". */
function modelIds(pieces: number[]): number[] {
  return [START, ...pieces.slice(-MAX_PIECES).map((piece) => (piece === 0 ? UNKNOWN : piece + 1)), END];
}
