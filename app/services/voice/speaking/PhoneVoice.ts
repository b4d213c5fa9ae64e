import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import type { Utterance, Voice } from './Voice.ts';

/** A voice of the device, which has its own queue. */
export class PhoneVoice implements Voice {
  /** Without an id the device uses its default voice. */
  private constructor(private readonly voiceId?: string) {}

  static async open(voiceId?: string): Promise<PhoneVoice> {
    // The status is only about local voices, but a chosen voice may be an online one.
    const status = voiceId ? 'success' : await phone.speech.status();
    if (status !== 'success') throw new Error(t('TTS initialization failed: {{status}}', { status }));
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
        // One waiting text is enough, because other speakers use the same queue.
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
