/*
 * Runs one game between the user as white and a language model as black, and publishes its state
 * through a store. Each move on the board is reported to `onMove`, which checks for the end,
 * records the notation and, after a move of white, schedules the reply of black. The model's
 * answer is played if it matches a legal move; otherwise it is forced onto the board or replaced
 * by a random move. `load` must come before `startGame`, which looks up the opponent among the
 * loaded characters. `close` comes last and stops the timer and the chat.
 */
import type { Chess, Move, PieceSymbol, Square } from 'chess.js';
import { createStore } from 'zustand/vanilla';
import type { Character } from '../../models/characters/Character.ts';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../../models/User.ts';
import { readLibrary } from '../characters/getAllCharacters.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { findJobEngine } from '../tasks/findJobEngine.ts';
import { isConfirmed, tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { askForMove } from './askForMove.ts';
import { Board, type BoardMove } from './Board.ts';
import { getGameResult } from './getGameResult.ts';
import { forgetGame, type KeptGame, keepGame, readKeptGame } from './keptGame.ts';
import { OpponentChat } from './OpponentChat.ts';
import { readOpenings } from './openings.ts';

interface GameState {
  /** Possible opponents. Null until they are loaded. */
  characters: Character[] | null;
  /** There is no model on this device for the moves. */
  needsModel: boolean;
  opponent: Character | null;
  /** One row for each turn: the move of white, then that of black. */
  rows: string[][];
  /** The opponent is choosing a move. */
  isThinking: boolean;
  isOver: boolean;
}

/** In the first moves, the model can choose only legal moves. */
const OPENING_HALF_MOVES = 8;

/** A game of chess against a character. The user plays white. */
export class ChessGame {
  readonly state = createStore<GameState>(() => ({
    characters: null,
    needsModel: false,
    opponent: null,
    rows: [],
    isThinking: false,
    isOver: false,
  }));
  readonly opponentChat = new OpponentChat((error) => this.alertError(error));
  readonly board = new Board((move, position) => this.onMove(move, position));
  private setUp: InferenceSettings = DEFAULT_INFERENCE_SETTINGS;
  /** Undefined until it is read. */
  private kept: KeptGame | null | undefined;
  private nameOf: (fen: string) => string | undefined = () => undefined;
  private lastOpening = '';
  private hasShownMoveError = false;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private isClosed = false;
  private leaving: 'asked' | 'agreed' | undefined;

  /** `pauseMs` is the delay after each move. */
  constructor(private readonly pauseMs = 500) {}

  async load(): Promise<void> {
    const [{ visible }, [setUp], engine] = await Promise.all([
      readLibrary(),
      UserSettingsService.getInferenceSettings(),
      findJobEngine(),
    ]);
    if (setUp) this.setUp = setUp;
    // Characters without a personality are left out, because the prompt of the chat is built from
    // it.
    const characters = visible.filter(({ charCard }) => charCard.data.personality);
    this.state.setState({ characters, needsModel: !engine });
    // The saved game is read only once. A later call refreshes the characters and settings but
    // doesn't restart the game.
    if (this.kept !== undefined) return;
    this.kept = await readKeptGame();
    if (this.kept) await this.startGame(this.kept.opponentId);
  }

  async startGame(characterId: string | undefined): Promise<void> {
    if (this.opponentChat.state.getState().isBusy) return;
    if (!characterId) return this.alert('Error', 'Please select a character to play with first!');
    const opponent = this.state.getState().characters?.find(({ id }) => id === characterId);
    if (!opponent) return;
    const { kept } = this;
    // A saved game continues only against the same opponent. With another one the rows start
    // empty, and the old record stays in storage until a recorded move replaces it.
    const continued = kept?.opponentId === characterId ? kept : undefined;
    this.state.setState({ opponent, rows: continued?.rows ?? [] });
    this.board.setUp(continued?.position);
    // Not awaited, because the names are optional: until they arrive, or if reading fails,
    // `nameOf` finds nothing and the game goes on.
    readOpenings().then(
      (nameOf) => {
        this.nameOf = nameOf;
      },
      (error) => console.log('No openings will be recognised:', messageOf(error)),
    );
    const starts = await this.opponentChat.start(opponent);
    // A saved game may stop after a move of white, for example with the last row ['e4']. Black
    // must then be started here, since no new move of white will do it.
    if (starts && this.board.turn === 'b') this.letOpponentMove();
  }

  /** The squares to which the user may move a piece now. */
  targetsOf(square: Square): Square[] {
    const { isThinking, isOver } = this.state.getState();
    return isThinking || isOver || this.board.turn !== 'w' ? [] : this.board.moves(square).map(({ to }) => to);
  }

  play(from: Square, to: Square, promotion?: PieceSymbol): void {
    if (this.targetsOf(from).includes(to)) this.board.play(from, to, promotion);
  }

  /**
   * Called before the screen is removed. Returns true if it must stay for now, because the game would be lost. Then the
   * user is asked, and `leave` removes the screen if they agree.
   */
  preventsLeaving(leave: () => void): boolean {
    const { rows, isOver } = this.state.getState();
    if (!rows.length || isOver || this.leaving === 'agreed') return false;
    // While the question is open, further calls still return true but don't ask a second time.
    if (!this.leaving) void this.askToLeave(leave);
    return true;
  }

  private async askToLeave(leave: () => void): Promise<void> {
    this.leaving = 'asked';
    const question = 'Are you sure you want to go back?';
    const agrees = await isConfirmed('Confirm Exit', question, { text: 'OK' });
    // Set before `leave` runs, so that another call of `preventsLeaving` lets the screen go. A
    // refusal resets it, and the next attempt asks again.
    this.leaving = agrees ? 'agreed' : undefined;
    if (agrees) leave();
  }

  /** The game is kept, unless the user has agreed to end it. */
  close(): void {
    if (this.leaving === 'agreed') void forgetGame();
    this.isClosed = true;
    clearTimeout(this.timer);
    this.opponentChat.close();
  }

  private onMove(move: BoardMove, position: Chess): void {
    const end = getGameResult(position, move.color);
    if (end) {
      this.state.setState({ isOver: true });
      void forgetGame();
      this.alert(...end);
      return;
    }
    try {
      // Recording comes first: if it throws, the error is shown and no reply of black is
      // scheduled.
      this.record(move);
      if (move.color === 'w') this.letOpponentMove();
      this.recogniseOpening(position);
    } catch (error) {
      this.alertError(error);
    }
  }

  private record({ color, san }: BoardMove): void {
    const { rows, opponent } = this.state.getState();
    const last = rows.at(-1);
    // Black may only complete a row that holds one move, and white may only open a row when there
    // is none or the last has two. From [['e4', 'e5']], Nf3 gives [['e4', 'e5'], ['Nf3']], and Nc6
    // then makes the last row ['Nf3', 'Nc6'].
    if (color === 'b' ? last?.length !== 1 : last && last.length !== 2) {
      throw new Error('Notation records are corrupted');
    }
    // Builds new arrays instead of changing the old ones, which still belong to the previous
    // state.
    const now = color === 'b' && last ? [...rows.slice(0, -1), [...last, san]] : [...rows, [san]];
    this.state.setState({ rows: now });
    if (!opponent) return;
    this.kept = { opponentId: opponent.id, rows: now, position: this.board.position };
    void keepGame(this.kept);
  }

  private letOpponentMove(): void {
    this.state.setState({ isThinking: true });
    this.later(() => this.inferNextMove());
  }

  private recogniseOpening(position: Chess): void {
    const name = this.nameOf(position.fen());
    if (!name) return;
    this.opponentChat.say(this.lastOpening ? `I'm going for the ${name}!` : `I think I'll start with the ${name}`);
    this.lastOpening = name;
  }

  /** Makes the move of black. After an error it is a random one. */
  private async inferNextMove(): Promise<void> {
    const legal = this.board.moves();
    const answer = await this.askForMove(legal).catch((error) => {
      this.alertOnce(error);
      return null;
    });
    // The game may have been closed while the model was answering; then the board stays as it is.
    if (this.isClosed) return;
    // Null stands for a failed request and leads to a random move. Any other text that isn't a
    // legal move, even an empty one, goes to `forceMove`.
    const move = legal.find(({ san }) => san === answer);
    if (move) this.makeMove(move);
    else if (answer === null) this.makeRandomMove(legal);
    else this.forceMove(answer, legal);
  }

  private askForMove(legal: Move[]): Promise<string> {
    const { rows } = this.state.getState();
    // Counts single moves, not rows. At black's fourth move there are 7, so only legal moves are
    // allowed; at the fifth there are 9, and the model is free unless black is in check.
    const mustBeLegal = this.board.isInCheck || rows.flat().length < OPENING_HALF_MOVES;
    return askForMove(this.setUp, rows, mustBeLegal ? legal.map(({ san }) => san) : null);
  }

  private forceMove(answer: string, legal: Move[]): void {
    try {
      const report = this.board.force(answer);
      this.later(() => {
        this.state.setState({ isThinking: false });
        report();
      });
    } catch (error) {
      console.log('A random move instead:', messageOf(error));
      this.makeRandomMove(legal);
    }
  }

  private makeRandomMove(legal: Move[]): void {
    // With no legal moves the index finds undefined, and nothing is played. The list has one entry
    // for each promotion piece, so the queen is set whichever was drawn.
    const move = legal[Math.floor(Math.random() * legal.length)];
    if (move) this.makeMove({ ...move, promotion: 'q' });
  }

  private makeMove({ from, to, promotion }: Pick<Move, 'from' | 'to' | 'promotion'>): void {
    this.state.setState({ isThinking: false });
    this.board.play(from, to, promotion);
  }

  private later(step: () => void): void {
    // Holds a single handle for `close` to cancel, so a step must not be scheduled while another
    // is pending.
    this.timer = setTimeout(step, this.pauseMs);
  }

  /** Shows only the first error, because the game continues without the model. */
  private alertOnce(error: unknown): void {
    if (!this.hasShownMoveError) this.alertError(error);
    this.hasShownMoveError = true;
  }

  private alertError(error: unknown): void {
    if (!this.isClosed) this.alert('Error', messageOf(error));
  }

  private alert(title: string, message?: string): void {
    tell(title, message);
  }
}
