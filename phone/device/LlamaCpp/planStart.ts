import type { Token } from 'node-llama-cpp';
import type { ModelTokenizer } from './ModelTokenizer.ts';
import { type Layout, layOut, type TurnMarks } from './promptLayout.ts';
import type { StoredState } from './stateFile.ts';
import { KEPT_SHARE, type TokenRange, Transcript } from './Transcript.ts';

export interface StartPrompt extends TurnMarks {
  prompt: string;
  systemPrompt: string;
}

/** How a chat starts: the text to read, and the stored state that covers most of it. */
export interface Start {
  transcript: Transcript;
  state?: StoredState;
  /** Tokens in the middle of the state that the transcript doesn't contain. */
  gap: TokenRange;
  /** For each state, how many tokens of the transcript it covers. */
  known: number[];
}

interface LaidOut {
  text: string;
  layout: Layout;
}

/** The part of a text that a stored state covers. */
interface Reading {
  tokens: readonly Token[];
  /** Where each token ends in the text. */
  ends: readonly number[];
  gap: TokenRange;
}

const NOTHING: Reading = { tokens: [], ends: [], gap: { start: 0, end: 0 } };
/** Loading a state takes longer than reading this many tokens. */
const WORTHWHILE = 32;
const WORTHWHILE_SHARE = 1 / 8;
/** A turn is recognised by the first half of the tokens of this many characters. */
const TELLING_LENGTH = 200;

/**
 * Tokenizes a start prompt. Reuses the tokens of a stored state where the text is the same, because a model often
 * splits its own replies differently than the tokenizer does, and would have to read them again. Removes the oldest
 * turns of a prompt that is too long.
 */
export function planStart(
  tokenizer: ModelTokenizer,
  start: StartPrompt,
  room: number,
  states: readonly StoredState[],
): Start {
  const whole = { text: start.prompt, layout: layOut(start.prompt, start.systemPrompt, start) };
  const plain = compose(tokenizer, whole, NOTHING);
  const firstTurn = plain.length < room ? 0 : plain.turnThatFits(room * KEPT_SHARE);
  const readings = states.map(({ tokens }) =>
    firstTurn > 0
      ? recogniseShortened(tokenizer, whole, firstTurn, tokens)
      : { part: whole, ...recognise(tokenizer, whole.text, tokens) },
  );
  const known = readings.map(({ tokens }) => tokens.length);
  const best = known.indexOf(Math.max(...known));
  const state = states[best];
  const reading = readings[best];
  if (state && reading && isWorthLoading(reading.tokens.length, state.tokens.length)) {
    return { transcript: compose(tokenizer, reading.part, reading), state, gap: reading.gap, known };
  }
  const transcript = firstTurn > 0 ? compose(tokenizer, fromTurn(whole, firstTurn), NOTHING) : plain;
  return { transcript, gap: NOTHING.gap, known };
}

function isWorthLoading(known: number, held: number): boolean {
  return known >= WORTHWHILE && known >= held * WORTHWHILE_SHARE;
}

/** Combines the tokens of a stored state with new ones for the rest of the text. */
function compose(tokenizer: ModelTokenizer, { text, layout }: LaidOut, { tokens: known, ends }: Reading): Transcript {
  const tokens = known.length ? [...known] : tokenizer.opening(text);
  const covered = ends.at(-1) ?? 0;
  let at = covered;
  const tokenAt = (position: number) => {
    if (position < covered) return known.findIndex((_, index) => (ends[index - 1] ?? 0) >= position);
    if (position > at) {
      for (const token of tokenizer.tokens(text.slice(at, position), tokens.at(-1))) tokens.push(token);
      at = position;
    }
    return tokens.length;
  };
  const starts = layout.turns.map(tokenAt);
  const replyStart = tokenAt(layout.reply);
  tokenAt(text.length);
  return new Transcript(tokens, starts, replyStart);
}

/** Finds how much of the text the state's tokens cover. */
function recognise(tokenizer: ModelTokenizer, text: string, held: readonly Token[]): Reading {
  const opening = tokenizer.opening(text);
  if (opening.some((token, index) => token !== held[index])) return NOTHING;
  const ends = tokenizer.follow(held.slice(opening.length), text, 0);
  const count = opening.length + ends.length;
  return { tokens: held.slice(0, count), ends: [...opening.map(() => 0), ...ends], gap: { start: count, end: count } };
}

/**
 * The same for a prompt whose turns before `firstTurn` must be removed. The state may still contain some of them, or
 * have lost more. In that case the chat starts where the state does.
 */
function recogniseShortened(
  tokenizer: ModelTokenizer,
  whole: LaidOut,
  firstTurn: number,
  held: readonly Token[],
): Reading & { part: LaidOut } {
  const start = whole.layout.turns[0] ?? 0;
  const system = recognise(tokenizer, whole.text.slice(0, start), held);
  const from = system.tokens.length;
  const isWhole = (system.ends.at(-1) ?? 0) === start;
  for (let turn = firstTurn; isWhole && turn < whole.layout.turns.length; turn++) {
    const part = fromTurn(whole, turn);
    const beginning = tokenizer.tokens(part.text.slice(start, start + TELLING_LENGTH), held[from - 1]);
    // The last ones are others where a word or mark is cut, or where more text follows.
    const found = indexOfRun(held, beginning.slice(0, Math.ceil(beginning.length / 2)), from);
    if (found < 0) continue;
    const ends = tokenizer.follow(held.slice(found), part.text, start);
    return {
      part,
      tokens: [...system.tokens, ...held.slice(found, found + ends.length)],
      ends: [...system.ends, ...ends],
      gap: { start: from, end: found },
    };
  }
  return { part: fromTurn(whole, firstTurn), ...system };
}

function indexOfRun(tokens: readonly Token[], run: readonly Token[], from: number): number {
  if (!run.length) return -1;
  for (let at = from; at + run.length <= tokens.length; at++) {
    if (run.every((token, index) => tokens[at + index] === token)) return at;
  }
  return -1;
}

/** The prompt without the turns before this one. */
function fromTurn({ text, layout }: LaidOut, turn: number): LaidOut {
  const system = layout.turns[0] ?? text.length;
  const start = layout.turns[turn] ?? system;
  const cut = start - system;
  const turns = layout.turns.slice(turn).map((place) => place - cut);
  return { text: text.slice(0, system) + text.slice(start), layout: { turns, reply: layout.reply - cut } };
}
