import { phone } from '../../../../phone/ports/phone.ts';
import type { TTSVoice } from '../../../models/TTSVoices.ts';
import type { Utterance, Voice } from './Voice.ts';

interface QueuedUtterance extends Utterance {
  end(error?: Error): void;
}

/** A downloaded voice. The device can load only one at a time, which all speakers share. */
export class SherpaVoice implements Voice {
  /** The instance whose voice is loaded. */
  private static current: SherpaVoice | undefined;

  /** Id of all texts of this instance. They are spoken in order. */
  private readonly run = crypto.randomUUID();
  private readonly queue: QueuedUtterance[] = [];
  private readonly removals: (() => void)[];

  private constructor(private readonly voice: TTSVoice) {
    const { Sherpa } = phone;
    const mine = { run: this.run };
    this.removals = [
      Sherpa.on('SPEECH_START', (_, { run }) => run === mine.run && this.queue[0]?.onStart()),
      Sherpa.on('SPEECH_ENDING', (_, { run }) => run === mine.run && this.queue.at(-1)?.onReadyForNext()),
      Sherpa.on('SPEECH_END', (_, { run }) => run === mine.run && this.queue.shift()?.end()),
      Sherpa.on('SHERPA_ERROR', (message, { run, side }) => {
        if (side === 'speech' && run === mine.run) this.queue.shift()?.end(new Error(message));
      }),
    ];
  }

  static async open(voice: TTSVoice): Promise<SherpaVoice> {
    if (!voice.modelDir) throw new Error(`Model directory is not defined for voice ${voice.voiceId}`);
    const opened = new SherpaVoice(voice);
    try {
      await opened.load();
    } catch (error) {
      await opened.dispose();
      throw error;
    }
    return opened;
  }

  speak(utterance: Utterance): Promise<void> {
    return new Promise((resolve, reject) => {
      this.queue.push({ ...utterance, end: (error) => (error ? reject(error) : resolve()) });
      utterance.signal.addEventListener('abort', () => phone.Sherpa.stopTts(this.run), { once: true });
      // Both calls directly after each other, so that no other speaker loads its voice in between. Errors arrive as
      // events.
      this.load().catch(() => {});
      phone.Sherpa.generateVoice(utterance.text, this.voice.voiceId, 1, this.run);
    });
  }

  async dispose(): Promise<void> {
    for (const remove of this.removals) remove();
    if (SherpaVoice.current !== this) return;
    SherpaVoice.current = undefined;
    await phone.Sherpa.disposeTts();
  }

  /** Does nothing on the device if the voice is still loaded. */
  private async load(): Promise<void> {
    SherpaVoice.current = this;
    const { modelDir = '', modelName, modelDataDir = '' } = this.voice;
    await phone.Sherpa.initTts(modelDir, modelName, modelDataDir, 'cpu');
  }
}
