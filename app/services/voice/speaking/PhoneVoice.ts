import { phone } from '../../../../phone/ports/phone.ts';
import type { Utterance, Voice } from './Voice.ts';

/** A voice of the phone itself, which queues what it is given. */
export class PhoneVoice implements Voice {
  /** Without an id the phone chooses. */
  private constructor(private readonly voiceId?: string) {}

  static async open(voiceId?: string): Promise<PhoneVoice> {
    // A chosen one may be online, and the only one.
    const status = voiceId ? 'success' : await phone.speech.status();
    if (status !== 'success') throw new Error(`TTS initialization failed: ${status}`);
    await phone.speech.duck(true);
    return new PhoneVoice(voiceId);
  }

  async speak({ text, signal, onStart, onReadyForNext }: Utterance): Promise<void> {
    const { speech } = phone;
    const run = crypto.randomUUID();
    const removals: (() => void)[] = [];
    const ended = new Promise<void>((resolve) => {
      const when = (event: 'start' | 'finish' | 'cancel', act: () => void) =>
        removals.push(speech.on(event, (_, origin) => origin.run === run && act()));
      when('start', () => {
        onStart();
        // One text in reserve is enough: others want to be heard too.
        onReadyForNext();
      });
      when('finish', resolve);
      when('cancel', resolve);
    });
    signal.addEventListener('abort', () => speech.stop(run), { once: true });
    try {
      await speech.speak(text, this.voiceId, run);
      await ended;
    } finally {
      for (const remove of removals) remove();
    }
  }
}
