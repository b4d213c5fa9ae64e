import { phone } from '../../../../phone/ports/phone.ts';
import type { TTSVoice } from '../../../models/TTSVoices.ts';
import type { Utterance, Voice } from './Voice.ts';

interface Taken extends Utterance {
  end(error?: Error): void;
}

/** A voice that has been downloaded. The phone knows one at a time, which all speakers share. */
export class SherpaVoice implements Voice {
  /** Whose voice the phone has. */
  private static current: SherpaVoice | undefined;

  /** All its texts are one run: they are heard, and end, in the order in which they were taken. */
  private readonly run = crypto.randomUUID();
  private readonly taken: Taken[] = [];
  private readonly removals: (() => void)[];

  private constructor(private readonly voice: TTSVoice) {
    const { Sherpa } = phone;
    const mine = { run: this.run };
    this.removals = [
      Sherpa.on('SPEECH_START', (_, { run }) => run === mine.run && this.taken[0]?.onStart()),
      Sherpa.on('SPEECH_ENDING', (_, { run }) => run === mine.run && this.taken.at(-1)?.onReadyForNext()),
      Sherpa.on('SPEECH_END', (_, { run }) => run === mine.run && this.taken.shift()?.end()),
      Sherpa.on('SHERPA_ERROR', (message, { run, side }) => {
        if (side === 'speech' && run === mine.run) this.taken.shift()?.end(new Error(message));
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
      this.taken.push({ ...utterance, end: (error) => (error ? reject(error) : resolve()) });
      utterance.signal.addEventListener('abort', () => phone.Sherpa.stopTts(this.run), { once: true });
      // Together, so that no other speaker's voice comes between them. A failure comes as the end of the text.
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

  /** Takes no time when the phone still has it. */
  private async load(): Promise<void> {
    SherpaVoice.current = this;
    const { modelDir = '', modelName, modelDataDir = '' } = this.voice;
    await phone.Sherpa.initTts(modelDir, modelName, modelDataDir, 'cpu');
  }
}
