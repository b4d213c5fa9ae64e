import {
  NOT_LOADED,
  type OnnxInput,
  type OnnxOutput,
  type OnnxRunOptions,
  type OnnxSession,
  type OnnxSessionOptions,
} from '../../../phone/ports/onnx.ts';
import type { Bytes, Path } from '../../../phone/ports/paths.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { messageOf } from './errors.ts';

/** A loaded ONNX model. It is loaded again if the device has lost it, for instance in a restart. */
export class OnnxModel {
  private session: Promise<OnnxSession> | null = null;
  private isReleased = false;

  private constructor(private readonly load: () => Promise<OnnxSession>) {}

  /** Loads the model. */
  static async open(model: Path | Bytes, options?: OnnxSessionOptions): Promise<OnnxModel> {
    const opened = new OnnxModel(() => phone.onnx.createSession(model, options));
    await opened.loaded();
    return opened;
  }

  async run(inputs: Record<string, OnnxInput>, options?: OnnxRunOptions): Promise<Record<string, OnnxOutput>> {
    const used = this.loaded();
    try {
      return await phone.onnx.run(await used, inputs, options);
    } catch (error) {
      if (this.isReleased || messageOf(error) !== NOT_LOADED) throw error;
      // Several runs may fail together: only the first one loads the model again.
      if (this.session === used) this.session = null;
      return phone.onnx.run(await this.loaded(), inputs, options);
    }
  }

  async release(): Promise<void> {
    this.isReleased = true;
    if (this.session) await phone.onnx.release(await this.session);
  }

  private loaded(): Promise<OnnxSession> {
    this.session ??= this.load().catch((error) => {
      this.session = null;
      throw error;
    });
    return this.session;
  }
}

/** Token ids as a tensor with one row. */
export const tokenRow = (data: readonly number[]): OnnxInput => ({ type: 'int64', dims: [1, data.length], data });
