import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import type { Utterance, Voice } from './Voice.ts';

/** A voice of the device, which has its own queue. */
export class PhoneVoice implements Voice {
  /** `voice` is an id or a language. */
  private constructor(private readonly voice: string) {}

  static async open(voice: string): Promise<PhoneVoice> {
    await phone.speech.duck(true);
    return new PhoneVoice(voice);
  }

  static async openDefault(language: string): Promise<PhoneVoice> {
    const status = await phone.speech.status();
    if (status !== 'success') throw new Error(t('TTS initialization failed: {{status}}', { status }));
    return PhoneVoice.open(language);
  }

  async speak({ text, signal, onStart, onReadyForNext }: Utterance): Promise<void> {
    const { speech } = phone;
    const run = crypto.randomUUID();
    const removals: (() => void)[] = [];
    const ended = new Promise<void>((resolve, reject) => {
      const when = (event: 'start' | 'finish' | 'cancel', act: (reason?: string) => void) =>
        removals.push(speech.on(event, (reason, origin) => origin.run === run && act(reason)));
      when('start', () => {
        onStart();
        // One waiting text is enough, because other speakers use the same queue.
        onReadyForNext();
      });
      when('finish', () => resolve());
      when('cancel', (reason) => (reason ? reject(new Error(reason)) : resolve()));
    });
    signal.addEventListener('abort', () => speech.stop(run), { once: true });
    try {
      await speech.speak(text, this.voice, run);
      await ended;
    } finally {
      for (const remove of removals) remove();
    }
  }
}
