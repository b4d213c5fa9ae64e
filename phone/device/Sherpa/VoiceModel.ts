import { availableParallelism } from 'node:os';
import { basename } from 'node:path';
import type { PcmSound, Provider } from '../../ports/Sherpa.ts';
import { ModelProcess } from './ModelProcess.ts';
import type { VoiceProcess } from './voice.child.ts';

/** File names relative to the model's folder. */
export interface VoiceFiles {
  folder: string;
  model: string;
  tokens: string;
  dataDir: string;
  /** Speakers. Only models of the Kokoro family have this file. */
  voices?: string;
}

/** The language model needs the other cores. */
const THREADS = Math.max(1, Math.min(4, availableParallelism() >> 1));

/** One voice in its own process. If a broken model crashes it, the next text starts it again. */
export class VoiceModel {
  private readonly process: ModelProcess<VoiceProcess, number>;
  private lastId = 0;
  private isOver = false;

  constructor(findFiles: () => Promise<VoiceFiles>, provider: Provider, running: Set<number>) {
    this.process = new ModelProcess('voice.child', running, async (process) => {
      if (this.isOver) throw new Error('The voice has been put away.');
      const { folder, voices, ...vits } = await findFiles();
      const family = voices ? { kokoro: { ...vits, voices } } : { vits };
      try {
        return await process.call('load', folder, { ...family, numThreads: THREADS, provider });
      } catch {
        throw new Error(`${basename(vits.model)} is damaged, or no voice that can speak here.`);
      }
    });
  }

  get isIdle(): boolean {
    return this.process.isIdle;
  }

  /** Resolves with the sample rate when the voice is ready. */
  load(): Promise<number> {
    return this.process.ready();
  }

  async speak(text: string, speaker: number, speed: number, signal: AbortSignal): Promise<PcmSound> {
    const id = ++this.lastId;
    const rate = await this.load();
    await this.process.call('speak', id, text, speaker, speed);
    return { rate, pieces: this.pieces(id, signal) };
  }

  /** Ends the voice permanently. */
  end(): Promise<void> {
    this.isOver = true;
    return this.process.end();
  }

  private async *pieces(id: number, signal: AbortSignal): AsyncGenerator<Int16Array> {
    const stop = () => {
      if (this.process.isRunning) this.process.call('stop', id).catch(() => {});
    };
    signal.addEventListener('abort', stop, { once: true });
    try {
      while (!signal.aborted) {
        const piece = await this.process.call('next', id);
        if (!piece) break;
        yield piece;
      }
    } finally {
      signal.removeEventListener('abort', stop);
    }
  }
}
