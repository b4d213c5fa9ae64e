import { NOT_LOADED } from '../../../phone/ports/onnx.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH } from '../../config/folders.ts';
import { OnnxModel, tokenRow } from '../utils/OnnxModel.ts';
import { SharedModel, type TakenModel } from './embeddings/SharedModel.ts';
import { sanitiseText } from './embeddings/sanitiseText.ts';

const MODEL_FILE = `${LTM_PATH}/bge_quantized.onnx`;
const TOKENIZER_FILE = `${LTM_PATH}/bge-m3-tokenizer.json`;
const MAXIMUM_TEXT_LENGTH = 1024;
const VECTOR_LENGTH = 1024;

/** The file has half a gigabyte. An open chat and background work share one loaded model. */
const sharedModel = new SharedModel(() => OnnxModel.open(MODEL_FILE, { executionProviders: ['nnapi', 'cpu'] }));

/** Turns texts into vectors, with the model of the long-term memory. */
export class BgeM3EmbeddingService {
  /** The last result: memories and documents both need the vector of the same message. */
  private newest: { text: string; vector: Promise<Float32Array> } | undefined;

  private constructor(private onnxSession: TakenModel | null) {}

  static isModelDownloaded(): Promise<boolean> {
    return phone.files.exists(MODEL_FILE);
  }

  /** Throws if the model isn't installed. */
  static async findModel(): Promise<void> {
    if (await BgeM3EmbeddingService.isModelDownloaded()) return;
    throw new Error('Embedding model not found. Make sure you have enabled the Long-term Memory mini-app.');
  }

  static async createInstance(): Promise<BgeM3EmbeddingService> {
    await BgeM3EmbeddingService.findModel();
    const { size, modified } = await phone.files.stat(MODEL_FILE);
    return new BgeM3EmbeddingService(await sharedModel.take(`${size} ${modified}`));
  }

  /** Loads the tokenizer before the first message. */
  static async primeCaches(): Promise<void> {
    await BgeM3EmbeddingService.tokenise('hello');
  }

  static tokenise(text: string): Promise<number[]> {
    return phone.Tokenizers.tokenizeBgeM3(TOKENIZER_FILE, sanitiseText(text));
  }

  static sanitiseText(text: string): string {
    return sanitiseText(text);
  }

  /** A vector of 1024 numbers for the beginning of the text. */
  getEmbeddingsBge(text: string): Promise<Float32Array> {
    const start = text.slice(0, MAXIMUM_TEXT_LENGTH);
    if (this.newest?.text !== start) {
      const vector = this.embed(start);
      this.newest = { text: start, vector };
      vector.catch(() => {
        if (this.newest?.vector === vector) this.newest = undefined;
      });
    }
    return this.newest.vector;
  }

  primeCaches(): Promise<void> {
    return BgeM3EmbeddingService.primeCaches();
  }

  async dispose(): Promise<void> {
    if (!this.onnxSession) return;
    this.onnxSession.release();
    this.onnxSession = null;
    this.newest = undefined;
    console.log('bgem3 embedding service disposed');
  }

  private async embed(text: string): Promise<Float32Array> {
    const ids = await BgeM3EmbeddingService.tokenise(text);
    if (!this.onnxSession) throw new Error(NOT_LOADED);
    const inputs = { input_ids: tokenRow(ids), attention_mask: tokenRow(ids.map(() => 1)) };
    const { last_hidden_state: states } = await this.onnxSession.model.run(inputs, {
      first: { last_hidden_state: VECTOR_LENGTH },
    });
    if (!(states?.data instanceof Float32Array) || states.data.length !== VECTOR_LENGTH) {
      throw new Error('The embedding model gives no vector of 1024 numbers.');
    }
    return states.data;
  }
}
