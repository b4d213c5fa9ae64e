import { phone } from '../../../../phone/ports/phone.ts';
import type { Sound } from '../../../../phone/ports/player.ts';

type Ping = 'ai_listening_ping' | 'ai_processing_ping';

/** Kept in memory, so that they play without delay. */
const sounds = new Map<Ping, Promise<Sound>>();

/** Restarts a sound that is still playing. Errors are only logged. */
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
