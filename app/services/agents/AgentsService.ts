import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';

const MODEL_FILE = `${APP_DATA_PATH}/agents/model_quantized.onnx`;

/** Helpers that act on what is said in a chat. */
export class AgentsService {
  static isModelDownloaded(): Promise<boolean> {
    return phone.files.exists(MODEL_FILE);
  }
}
