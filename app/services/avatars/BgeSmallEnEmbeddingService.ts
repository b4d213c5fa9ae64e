/*
 * Turns a text into a list of numbers: the text is trimmed and lower-cased, split into token ids
 * by the phone's tokenizer and run through an ONNX model, whose output becomes a plain array.
 * Callers share one loaded instance through `getInstance`. `dispose` ends that sharing, and the
 * next `getInstance` opens the model file again.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { OnnxModel, tokenRow } from '../utils/OnnxModel.ts';

const DATA = `${APP_DATA_PATH}/characterexpressions`;
const DIMENSIONS = 384;

/** Converts English sentences into embeddings with a small model. */
export class BgeSmallEnEmbeddingService {
  private static instance: Promise<BgeSmallEnEmbeddingService> | null = null;

  private constructor(private readonly onnxSession: OnnxModel) {}

  /** Loads the model on first use. */
  static getInstance(): Promise<BgeSmallEnEmbeddingService> {
    // Stores the promise and not its result, so calls made while the model is still loading share
    // that load.
    BgeSmallEnEmbeddingService.instance ??= OnnxModel.open(`${DATA}/model_optimized.onnx`).then(
      (model) => new BgeSmallEnEmbeddingService(model),
      (error) => {
        // A stored rejection would make later calls fail too; with null the next call tries again.
        BgeSmallEnEmbeddingService.instance = null;
        throw error;
      },
    );
    return BgeSmallEnEmbeddingService.instance;
  }

  static sanitiseText(text: string): string {
    return text.trim().toLowerCase();
  }

  static tokenise(text: string): Promise<number[]> {
    return phone.Tokenizers.tokenizeBgeSmallEn(`${DATA}/tokenizer.json`, BgeSmallEnEmbeddingService.sanitiseText(text));
  }

  /** Loads the tokenizer's file, so that the first real text is faster. */
  static async primeCaches(): Promise<void> {
    await BgeSmallEnEmbeddingService.tokenise('hello');
  }

  async getEmbeddingsBge(text: string): Promise<number[]> {
    const ids = await BgeSmallEnEmbeddingService.tokenise(text);
    // The text is one row without padding: three ids give the types 0, 0, 0 and the mask 1, 1, 1.
    const inputs = {
      input_ids: tokenRow(ids),
      token_type_ids: tokenRow(ids.map(() => 0)),
      attention_mask: tokenRow(ids.map(() => 1)),
    };
    const { last_hidden_state } = await this.onnxSession.run(inputs, { first: { last_hidden_state: DIMENSIONS } });
    // Without that output the result is an empty array, not an error.
    return Array.from((last_hidden_state?.data ?? []) as ArrayLike<number>);
  }

  async dispose(): Promise<void> {
    // Cleared before the release, so that a call made meanwhile opens a new model.
    BgeSmallEnEmbeddingService.instance = null;
    await this.onnxSession.release();
  }
}
