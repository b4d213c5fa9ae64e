import { inTurn } from '../../../../phone/ports/inTurn.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import type { Utterance, Voice } from './Voice.ts';

/** The next text is requested this long before the end of a sound, because servers need about as much time. */
const REQUEST_AHEAD_SECONDS = 3;

/** A voice of an online service, which returns an MP3 file for each text. */
export class SoundFileVoice implements Voice {
  constructor(private readonly request: (text: string, signal: AbortSignal) => Promise<Uint8Array>) {}

  async speak(utterance: Utterance): Promise<void> {
    const earlierSpoken = inTurn(this, () => {});
    const spoken = this.fetchAndPlay(utterance, earlierSpoken);
    inTurn(this, () => spoken).catch(() => {});
    await spoken;
  }

  private async fetchAndPlay({ text, signal, ...on }: Utterance, earlierSpoken: Promise<void>): Promise<void> {
    const file = `${TEMPORARY}/${crypto.randomUUID()}.mp3`;
    try {
      await phone.files.writeBytes(file, await this.request(text, signal));
      const sound = await phone.player.load(file);
      signal.addEventListener('abort', () => sound.stop(), { once: true });
      await earlierSpoken;
      const nextTimer = setTimeout(on.onReadyForNext, (sound.duration - REQUEST_AHEAD_SECONDS) * 1000);
      try {
        if (signal.aborted) return;
        on.onStart();
        await sound.play();
      } finally {
        clearTimeout(nextTimer);
        await sound.release();
      }
    } catch (error) {
      if (!signal.aborted) throw error;
    } finally {
      await phone.files.delete(file);
    }
  }
}
