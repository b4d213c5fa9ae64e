import { phone } from '../../../phone/ports/phone.ts';
import { LTM_PATH } from '../../config/folders.ts';

const MODEL_FILE = `${LTM_PATH}/bge_quantized.onnx`;

/** Texts as vectors, by the model that comes with the long-term memory. */
export class BgeM3EmbeddingService {
  static isModelDownloaded(): Promise<boolean> {
    return phone.files.exists(MODEL_FILE);
  }
}
