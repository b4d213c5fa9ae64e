import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';

interface Opening {
  fen: string;
  name: string;
}

/** Without the square behind a pawn: tables differ in whether they name one on which nobody can take it. */
const keyOf = (fen: string) => fen.replace(/^(\S+ \S+ \S+) \S+/, '$1');

/** Gives the name of a known position, from the mini-app's data. */
export async function readOpenings(): Promise<(fen: string) => string | undefined> {
  const openings = JSON.parse(await phone.files.readText(`${APP_DATA_PATH}/viduvuzureda/eco.json`)) as Opening[];
  // Of several names for a position the first counts.
  const names = new Map(openings.toReversed().map(({ fen, name }) => [keyOf(fen), name]));
  return (fen) => names.get(keyOf(fen));
}
