import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';

interface Opening {
  fen: string;
  name: string;
}

/** Ignores the en passant square, which some tables contain even if no capture is possible. */
const keyOf = (fen: string) => fen.replace(/^(\S+ \S+ \S+) \S+/, '$1');

/** Loads the openings. Returns a function that finds the name of a position. */
export async function readOpenings(): Promise<(fen: string) => string | undefined> {
  const openings = JSON.parse(await phone.files.readText(`${APP_DATA_PATH}/viduvuzureda/eco.json`)) as Opening[];
  // If a position has several names, the first one is used.
  const names = new Map(openings.toReversed().map(({ fen, name }) => [keyOf(fen), name]));
  return (fen) => names.get(keyOf(fen));
}
