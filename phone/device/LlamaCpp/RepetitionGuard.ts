import { type LlamaModel, type Token, TokenBias } from 'node-llama-cpp';

export interface RepetitionOptions {
  dryMultiplier: number;
  dryBase: number;
  dryAllowedLength: number;
  /** How many of the last tokens are searched for repetitions. */
  dryPenaltyRange: number;
}

/** A repetition never extends across these characters. */
const BREAKERS = /[\n:"*]/;
/** Longer repetitions get the same penalty as this length. */
const LONGEST = 50;

/**
 * The "DRY" sampler: lowers the probability of tokens that would continue a repetition. Unlike the engine's own
 * version, it looks at the whole chat and counts only tokens that were chosen.
 */
export class RepetitionGuard {
  private readonly breakers = new Map<Token, boolean>();

  constructor(
    private readonly model: LlamaModel,
    private readonly options: RepetitionOptions,
  ) {}

  get isOn(): boolean {
    const { dryMultiplier, dryBase, dryPenaltyRange } = this.options;
    return dryMultiplier > 0 && dryBase > 0 && dryPenaltyRange !== 0;
  }

  /** Changes to the next token's probabilities. */
  bias(tokens: readonly Token[]): TokenBias {
    const { dryMultiplier, dryBase, dryAllowedLength } = this.options;
    const bias = TokenBias.for(this.model);
    for (const [token, length] of this.repetitions(tokens)) {
      bias.set(token, { logit: -dryMultiplier * dryBase ** (length - dryAllowedLength) });
    }
    return bias;
  }

  /** Tokens that would continue a repetition, with its length so far. */
  repetitions(tokens: readonly Token[]): Map<Token, number> {
    const { dryAllowedLength, dryPenaltyRange } = this.options;
    const found = new Map<Token, number>();
    const end = tokens.length - 1;
    const start = dryPenaltyRange > 0 ? Math.max(0, tokens.length - dryPenaltyRange) : 0;
    const longest = this.lengthWithoutBreaker(tokens, start);
    if (longest < dryAllowedLength) return found;
    for (let at = end - 1; at >= start; at--) {
      if (tokens[at] !== tokens[end]) continue;
      let length = 1;
      while (length < longest && at - length >= start && tokens[at - length] === tokens[end - length]) length++;
      const next = tokens[at + 1] as Token;
      if (length >= dryAllowedLength && length > (found.get(next) ?? 0) && !this.isBreaker(next))
        found.set(next, length);
    }
    return found;
  }

  private lengthWithoutBreaker(tokens: readonly Token[], start: number): number {
    const most = Math.min(LONGEST, tokens.length - start);
    for (let length = 0; length < most; length++) {
      if (this.isBreaker(tokens[tokens.length - 1 - length] as Token)) return length;
    }
    return most;
  }

  private isBreaker(token: Token): boolean {
    let isBreaker = this.breakers.get(token);
    if (isBreaker === undefined) {
      isBreaker = BREAKERS.test(this.model.detokenize([token]));
      this.breakers.set(token, isBreaker);
    }
    return isBreaker;
  }
}
