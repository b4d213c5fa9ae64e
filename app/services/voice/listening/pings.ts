import { phone } from '../../../../phone/ports/phone.ts';
import type { Sound } from '../../../../phone/ports/player.ts';

type Ping = 'ai_listening_ping' | 'ai_processing_ping';

/** Kept for the next time: they have to sound at once. */
const sounds = new Map<Ping, Promise<Sound>>();

/** From its start, also while it still sounds. Listening works without it. */
export async function playPing(ping: Ping): Promise<void> {
  const loading = sounds.get(ping) ?? phone.player.load(`sounds/${ping}.mp3`);
  sounds.set(ping, loading);
  try {
    await (await loading).play();
  } catch (error) {
    sounds.delete(ping);
    console.warn('A ping was not heard:', error);
  }
}
