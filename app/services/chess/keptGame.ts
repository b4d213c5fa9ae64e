import { Chess } from 'chess.js';
import { phone } from '../../../phone/ports/phone.ts';

const KEY = 'chess-game';

/** The running game, which goes on at the next visit. */
export interface KeptGame {
  opponentId: string;
  rows: string[][];
  /** The position in FEN. */
  position: string;
}

export async function readKeptGame(): Promise<KeptGame | null> {
  try {
    const kept: KeptGame | null = JSON.parse((await phone.store.get(KEY)) ?? 'null');
    // Throws if the position can't be set up.
    return kept && new Chess(kept.position) && kept;
  } catch (error) {
    console.error('The last game of chess could not be read:', error);
    return null;
  }
}

export const keepGame = (game: KeptGame): Promise<void> =>
  phone.store.set(KEY, JSON.stringify(game)).catch(console.error);

export const forgetGame = (): Promise<void> => phone.store.remove(KEY).catch(console.error);
