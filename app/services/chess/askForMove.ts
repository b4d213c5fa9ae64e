/*
 * Turns the game so far into a text prompt and lets the local model continue it with one move. A
 * grammar limits what the model can write: either the given legal moves, or anything in the form
 * of chess notation. The caller must handle errors and moves that break the rules.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { VeyraChatService } from '../chat/replies/VeyraChatService.ts';

const CONTEXT_SIZE = 2048;
const TOKEN_LIMIT = 100;
/** Limited by the size of the context. */
const MAX_ROWS = 100;

/**
 * Checks only the form. "Qh5" fits even if no queen can get there, so the answer may still be
 * illegal.
 */
const SAN_GRAMMAR = `root ::= (pawn | nonpawn | castle) [+#]?

# piece type, optional file/rank, optional capture, dest file & rank
nonpawn ::= [NBKQR] [a-h]? [1-8]? "x"? [a-h] [1-8]

# optional file & capture, dest file & rank, optional promotion
pawn    ::= ([a-h] "x")? [a-h] [1-8] ("=" [NBKQR])?

castle  ::= "O-O" "-O"?`;

/** Allows exactly these moves. */
const getPossibleMovesGrammar = (moves: string[]) =>
  `root ::= moves\nmoves ::= ${moves.map((san) => `"${san}"`).join(' | ')}`;

/** Asks the language model for the next move of black. `legal` restricts the answer to these moves. */
export async function askForMove(
  { type, modelPath, promptSettings }: InferenceSettings,
  rows: readonly string[][],
  legal: string[] | null,
): Promise<string> {
  if (type !== 'local' || !modelPath) {
    throw new Error('Without a language model on this device, your opponent moves at random.');
  }
  // Rows are numbered before the oldest are cut off, so the numbers stay right: of 120 rows, the
  // prompt starts with "21.". The last row holds only the move of white, and the model continues
  // it after the space.
  const game = rows.map((moves, index) => `${index + 1}. ${moves.join(' ')}`).slice(-MAX_ROWS);
  await VeyraChatService.llamaBackendInit();
  const answer = await phone.LlamaCpp.infer(
    modelPath,
    `${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/viduvuzureda_next_move`,
    `${APP_DATA_PATH}/viduvuzureda/last_next_move_infer.log`,
    `The following is a chess game between two friends. In chess notation.\n\n${game.join('\n')} `,
    promptSettings.antiprompt,
    legal ? getPossibleMovesGrammar(legal) : SAN_GRAMMAR,
    CONTEXT_SIZE,
    0.2,
    0,
    0.2,
    0,
    TOKEN_LIMIT,
    -1,
  );
  // The caller compares the answer with the notation of legal moves exactly, so surrounding spaces
  // would prevent a match.
  return answer.trim();
}
