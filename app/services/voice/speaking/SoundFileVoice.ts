import { inTurn } from '../../../../phone/ports/inTurn.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import type { Utterance, Voice } from './Voice.ts';

/** How long before the end of a sound the next one is asked for: about what a server takes. */
const ASK_AHEAD_SECONDS = 3;

/** A voice that comes over the network: each text becomes an MP3 file. */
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
      const askNext = setTimeout(on.onReadyForNext, (sound.duration - ASK_AHEAD_SECONDS) * 1000);
      try {
        if (signal.aborted) return;
        on.onStart();
        await sound.play();
      } finally {
        clearTimeout(askNext);
        await sound.release();
      }
    } catch (error) {
      if (!signal.aborted) throw error;
    } finally {
      await phone.files.delete(file);
    }
  }
}
