import type { Decoder } from './network/Network.ts';

/** Lengths include the start and end tokens. */
export interface SearchSettings {
  /** Number of beams. */
  beams: number;
  /** Values above 0 prefer longer texts. */
  lengthPenalty: number;
  minLength: number;
  maxLength: number;
  /** Stops when there are as many complete texts as beams, even if an incomplete one could still become better. */
  earlyStopping: boolean;
  /** No sequence of this many tokens may be repeated. 0 allows all. */
  noRepeat: number;
  start: number;
  end: number;
  /** A token that must follow the start token. */
  first?: number | undefined;
  never?: readonly number[];
}

interface Beam {
  tokens: number[];
  score: number;
}

interface Candidate {
  /** Index of the beam that it continues. */
  from: number;
  token: number;
  score: number;
}

/** Beam search. Returns the tokens of the best text, without start and end tokens. */
export async function findBest(decoder: Decoder, settings: SearchSettings): Promise<number[]> {
  const { beams: width, end, maxLength, lengthPenalty } = settings;
  const rated = ({ tokens, score }: Beam, length: number): Beam => ({ tokens, score: score / length ** lengthPenalty });
  let beams: Beam[] = [{ tokens: [settings.start], score: 0 }];
  let from = [0];
  let complete: Beam[] = [];
  for (let length = 1; length < maxLength && beams.length > 0; length++) {
    const next = await decoder.step(
      beams.map(({ tokens }) => tokens.at(-1) as number),
      from,
    );
    // Enough candidates to continue every beam, even if half of them end here.
    const best = new Best(2 * width);
    beams.forEach((beam, place) => {
      addContinuations(best, place, beam, next[place] as Float32Array, settings);
    });
    const ended = best.list.slice(0, width).filter(({ token }) => token === end);
    complete = [
      ...complete,
      ...ended.map((last) => rated({ ...(beams[last.from] as Beam), score: last.score }, length)),
    ]
      .sort((a, b) => b.score - a.score)
      .slice(0, width);
    const hope = (best.list[0]?.score ?? Number.NEGATIVE_INFINITY) / length ** lengthPenalty;
    const isDone = complete.length === width && (settings.earlyStopping || (complete.at(-1) as Beam).score >= hope);
    const open = isDone ? [] : best.list.filter(({ token }) => token !== end).slice(0, width);
    beams = open.map((one) => ({ tokens: [...(beams[one.from] as Beam).tokens, one.token], score: one.score }));
    from = open.map((one) => one.from);
  }
  const all = [...complete, ...beams.map((beam) => rated(beam, maxLength - 1))];
  return all.sort((a, b) => b.score - a.score)[0]?.tokens.slice(1) ?? [];
}

function addContinuations(best: Best, from: number, beam: Beam, next: Float32Array, settings: SearchSettings): void {
  const length = beam.tokens.length;
  const forced = forcedToken(length, settings);
  if (forced !== undefined) {
    best.add({ from, token: forced, score: beam.score });
    return;
  }
  const banned = new Set([...(settings.never ?? []), ...repeating(beam.tokens, settings.noRepeat)]);
  if (length < settings.minLength) banned.add(settings.end);
  for (let token = 0; token < next.length; token++) {
    const score = beam.score + (next[token] as number);
    if (score > best.least && !banned.has(token)) best.add({ from, token, score });
  }
}

function forcedToken(length: number, { maxLength, end, first }: SearchSettings): number | undefined {
  if (length === maxLength - 1) return end;
  return length === 1 ? first : undefined;
}

/** Tokens that would repeat an earlier sequence of `size` tokens. */
function repeating(tokens: readonly number[], size: number): number[] {
  if (size === 0) return [];
  const newest = tokens.slice(tokens.length - size + 1);
  return tokens.filter(
    (_, place) => place >= size - 1 && newest.every((token, i) => token === tokens[place - size + 1 + i]),
  );
}

/** Keeps the highest scores, best first. */
class Best {
  readonly list: Candidate[] = [];
  /** The score that a new candidate must exceed. */
  least = Number.NEGATIVE_INFINITY;

  constructor(private readonly size: number) {}

  add(candidate: Candidate): void {
    const { list, size } = this;
    let place = list.length;
    while (place > 0 && (list[place - 1] as Candidate).score < candidate.score) place--;
    list.splice(place, 0, candidate);
    if (list.length > size) list.pop();
    if (list.length === size) this.least = (list.at(-1) as Candidate).score;
  }
}
