/*
 * Plays whole games through ChessGame's public methods and checks its state store, its board and
 * the dialogs it shows. Before each test the kept game is forgotten, dialogs go to one shared
 * mock, and the chat engine becomes an object whose callbacks the tests fire by hand. `game` is
 * shared and may be replaced within a test, so the clean-up closes whichever one is current. Moves
 * that need black's reply wait until `isThinking` is false again.
 */
import { readFile } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { Square } from 'chess.js';
import { afterEach, beforeEach, expect, it, type Mock, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { DEFAULT_INFERENCE_SETTINGS } from '../../models/User.ts';
import type { ChatService } from '../chat/ChatService.ts';
import { ChatServiceUtils } from '../chat/ChatServiceUtils.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ChessGame } from './ChessGame.ts';
import { forgetGame } from './keptGame.ts';

/**
 * The position after e2-e4 with black to move, which one test reaches with its first move.
 */
const OPENINGS = [{ name: "King's Pawn Game", fen: 'rnbqkbnr/pppppppp/8/8/4P3/8/PPPP1PPP/RNBQKBNR b KQkq e3 0 1' }];

/**
 * The answer 0 refuses to leave a game. Tests queue a single 1 to agree.
 */
const alerts = vi.fn(async (_title: string, _message?: string) => 0);
let game: ChessGame;
/** A chat engine that is controlled by the tests. */
let engine: Record<'onMessage' | 'onProgress' | 'onError' | 'dispose' | 'sendMessage', Mock>;
let ready: () => void;

beforeEach(async () => {
  // Some tests compare the complete list of calls, so those of an earlier test must not remain.
  alerts.mockClear();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(phone.alerts, 'show').mockImplementation(alerts);
  engine = { onMessage: vi.fn(), onProgress: vi.fn(), onError: vi.fn(), dispose: vi.fn(), sendMessage: vi.fn() };
  engine.sendMessage.mockResolvedValue(undefined);
  // Keeps `onReady` instead of calling it, so a test decides when the engine becomes ready.
  vi.spyOn(ChatServiceUtils, 'startREPL').mockImplementation(async ({ onReady }) => {
    ready = onReady;
    return engine as unknown as ChatService;
  });
  await forgetGame();
  game = new ChessGame(1);
});
afterEach(() => {
  game.close();
  vi.restoreAllMocks();
});

/**
 * Retries while the assertion throws. It passes at once if `isThinking` is already false, so it
 * only helps after a move that has set it.
 */
const answered = () =>
  vi.waitFor(() => expect(game.state.getState()).toMatchObject({ isThinking: false }), { interval: 2 });

async function play(from: Square, to: Square): Promise<void> {
  game.play(from, to);
  await answered();
}

it('plays a complete game against a small model', async () => {
  await phone.files.makeFolder('/documents/models');
  await phone.files.writeBytes('/documents/models/tiny.gguf', await readFile('tests/fixtures/tiny-chat.gguf'));
  const modelPath = 'file:///documents/models/tiny.gguf';
  await UserSettingsService.saveInferenceSettings({ ...DEFAULT_INFERENCE_SETTINGS, modelPath });
  await game.load();
  for (let row = 0; row < 6; row++) {
    // Undefined when white has no legal move. The count of rows below would then fail.
    const [any] = game.board.moves();
    if (any) await play(any.from, any.to);
  }
  expect(game.state.getState().rows.map((moves) => moves.length)).toEqual([2, 2, 2, 2, 2, 2]);
  // Otherwise it could take hundreds of moves.
  game.board.setUp('7k/R7/8/8/8/8/8/1R4K1 w - - 0 1');
  // The rook on a7 guards g7 and h7, and the one on b8 gives check along the last rank and covers
  // g8: mate.
  await play('b1', 'b8');
  expect(game.state.getState().isOver).toBe(true);
  expect(alerts.mock.calls).toEqual([['Checkmate!', 'You win!']]);
});

it('continues with random moves without a model, and shows one error', async () => {
  await UserSettingsService.saveInferenceSettings(DEFAULT_INFERENCE_SETTINGS);
  await game.load();
  await play('a2', 'a3');
  await play('h2', 'h3');
  expect(game.state.getState().rows).toEqual([
    ['a3', expect.any(String)],
    ['h3', expect.any(String)],
  ]);
  // Black has moved twice, but the exact list allows one alert only.
  expect(alerts.mock.calls).toEqual([['Error', expect.stringContaining('at random')]]);
});

it('lets the character talk about the opening and reply to messages, one at a time', async () => {
  await phone.files.makeFolder('/documents/app-data/viduvuzureda');
  await phone.files.writeText('/documents/app-data/viduvuzureda/eco.json', JSON.stringify(OPENINGS));
  await game.load();
  await game.startGame(undefined);
  expect(alerts).toHaveBeenCalledWith('Error', 'Please select a character to play with first!');
  await game.startGame('ruby');
  expect(game.opponentChat.say('Too early')).toBe(false);
  ready();
  // The openings are still loading.
  await wait(50);
  game.play('e2', 'e4');
  // Allows one line without digits, closed by a line break.
  const grammar = 'root ::= [^\n0-9]+ "\n"';
  const msg = "I think I'll start with the King's Pawn Game";
  expect(engine.sendMessage).toHaveBeenCalledWith([{ role: 'user', msg, grammar, imgPath: null }]);
  expect(game.opponentChat.say('Not while you talk')).toBe(false);
  // Calls the handler that the game has registered. After this error the chat accepts messages
  // again.
  engine.onError.mock.calls[0]?.[0]('Out of words');
  expect(alerts).toHaveBeenLastCalledWith('Error', 'Out of words');
  expect(game.opponentChat.say('Go on')).toBe(true);
});

it('releases an engine that arrives after the screen has closed', async () => {
  await game.load();
  const started = game.startGame('ruby');
  // Closes while `startGame` is still pending, so the engine arrives late and must be disposed of
  // exactly once.
  game.close();
  await started;
  expect(engine.dispose).toHaveBeenCalledOnce();
});

it('a game goes on at the next visit, until the user agrees to leave it', async () => {
  const visit = async () => {
    game.close();
    game = new ChessGame(1);
    await game.load();
  };
  await game.load();
  await game.startGame('ruby');
  await play('a2', 'a3');
  // Not awaited, so the visit ends before black has answered and the next one must supply that
  // move.
  game.play('h2', 'h3');
  // Now it is black's turn.
  await visit();
  await answered();
  expect(game.state.getState()).toMatchObject({
    opponent: { id: 'ruby' },
    rows: [
      ['a3', expect.any(String)],
      ['h3', expect.any(String)],
    ],
  });
  // The black queen may stand before the pawns.
  expect([game.board.turn, game.targetsOf('b1')]).toEqual(['w', expect.arrayContaining(['c3'])]);

  // Another opponent begins anew, if the first one can't play.
  vi.mocked(ChatServiceUtils.startREPL).mockRejectedValueOnce(new Error('No engine'));
  await visit();
  await game.startGame('james');
  // The h-pawn stood on h3 in the kept game. Two targets from h2 prove that the pieces are back at
  // the start.
  expect([game.state.getState().rows, game.targetsOf('h2')]).toEqual([[], ['h3', 'h4']]);

  await visit();
  alerts.mockResolvedValueOnce(1);
  // Settles only when `leave` is called, so a refusal would let the test time out.
  await new Promise<void>((leave) => game.preventsLeaving(leave));
  await visit();
  expect(game.state.getState()).toMatchObject({ opponent: null, rows: [] });
});

it('a running game is closed only after a confirmation', async () => {
  const leave = vi.fn();
  expect(game.preventsLeaving(leave)).toBe(false);
  game.state.setState({ rows: [['e4']] });
  // The second call comes while the first question is open: it also prevents leaving, but shows no
  // second dialog.
  expect([game.preventsLeaving(leave), game.preventsLeaving(leave)]).toEqual([true, true]);
  await wait(5);
  expect(alerts).toHaveBeenCalledOnce();
  expect(leave).not.toHaveBeenCalled();
  alerts.mockResolvedValueOnce(1);
  game.preventsLeaving(leave);
  await vi.waitFor(() => expect(leave).toHaveBeenCalledOnce());
  // Once the user has agreed, leaving is no longer held up.
  expect(game.preventsLeaving(leave)).toBe(false);
});
