import type { LlamaGrammarEvaluationState, LlamaModel, SequenceEvaluateOptions, Token } from 'node-llama-cpp';
import type { ReplOptions } from '../../ports/LlamaCpp.ts';
import { RepetitionGuard } from './RepetitionGuard.ts';

export type SamplerValues = Pick<
  ReplOptions,
  | 'temperature'
  | 'dynamicTemperatureRange'
  | 'topP'
  | 'topK'
  | 'minP'
  | 'repetitionPenalty'
  | 'repetitionPenaltyRange'
  | 'dryMultiplier'
  | 'dryBase'
  | 'dryAllowedLength'
  | 'dryPenaltyRange'
  | 'xtcProbability'
  | 'xtcThreshold'
  | 'mirostatMode'
  | 'mirostatTau'
  | 'mirostatEta'
>;

/** Possible next tokens with their probabilities, best first. */
export type Candidates = ReadonlyMap<Token, number>;

/** How the tokens of a reply are chosen. */
export interface Sampling {
  options: SequenceEvaluateOptions;
  /** Only set if the compute library can't choose by itself. */
  choose?: (candidates: Candidates) => Token;
}

const MIROSTAT = 2;
/** Mirostat removes candidates itself. It never needs more than this number. */
const MIROSTAT_CANDIDATES = 500;

/** `said` returns all tokens so far, including the current reply. */
export function samplingOf(
  model: LlamaModel,
  values: SamplerValues,
  said: () => readonly Token[],
  grammar?: LlamaGrammarEvaluationState,
): Sampling {
  const isMirostat = values.mirostatMode === MIROSTAT;
  // With a grammar the library must choose, because its grammar state already contains the token that it chose.
  const isOurs = !grammar && values.temperature > 0 && (isMirostat || values.dynamicTemperatureRange > 0);
  const guard = new RepetitionGuard(model, values);
  const { repetitionPenalty, repetitionPenaltyRange, xtcProbability, xtcThreshold } = values;
  const punishes = repetitionPenalty !== 1 && repetitionPenalty > 0 && repetitionPenaltyRange > 0;
  return {
    options: {
      temperature: isOurs ? 1 : values.temperature,
      topK: isOurs && isMirostat ? MIROSTAT_CANDIDATES : values.topK,
      topP: isOurs && isMirostat ? 1 : values.topP,
      minP: isOurs && isMirostat ? 0 : values.minP,
      seed: Math.floor(Math.random() * 2 ** 32),
      yieldEogToken: true,
      grammarEvaluationState: grammar,
      xtc: xtcProbability > 0 ? { probability: xtcProbability, threshold: xtcThreshold } : undefined,
      repeatPenalty: punishes
        ? {
            punishTokens: () => said().slice(-repetitionPenaltyRange),
            penalty: repetitionPenalty,
            maxPunishTokens: repetitionPenaltyRange,
          }
        : undefined,
      tokenBias: guard.isOn ? () => guard.bias(said()) : undefined,
    },
    choose: isOurs ? chooser(values) : undefined,
  };
}

/** Chooses with a dynamic temperature or with Mirostat 2. */
export function chooser(
  { temperature, dynamicTemperatureRange, mirostatMode, mirostatTau, mirostatEta }: SamplerValues,
  random = Math.random,
): (candidates: Candidates) => Token {
  const isMirostat = mirostatMode === MIROSTAT;
  /** Candidates with a higher surprise are excluded. */
  let limit = 2 * mirostatTau;
  return (given) => {
    let candidates = [...given];
    const heat = isMirostat ? temperature : dynamicTemperature(candidates, temperature, dynamicTemperatureRange);
    const best = candidates[0]?.[1] ?? 1;
    candidates = normalised(candidates.map(([token, chance]) => [token, (chance / best) ** (1 / heat)]));
    if (isMirostat) {
      candidates = normalised(candidates.filter(([, chance], index) => index === 0 || surprise(chance) <= limit));
    }
    const [token, chance] = pick(candidates, random());
    if (isMirostat) limit -= mirostatEta * (surprise(chance) - mirostatTau);
    return token;
  };
}

type Candidate = [token: Token, chance: number];

const LOWEST_TEMPERATURE = 1e-3;
const surprise = (chance: number) => -Math.log2(chance);

/** Higher when the probabilities are spread over many candidates. */
function dynamicTemperature(candidates: Candidate[], temperature: number, range: number): number {
  if (candidates.length < 2) return temperature;
  const entropy = -candidates.reduce((sum, [, chance]) => sum + (chance > 0 ? chance * Math.log(chance) : 0), 0);
  const lowest = Math.max(0, temperature - range);
  const heat = lowest + (temperature + range - lowest) * (entropy / Math.log(candidates.length));
  return Math.max(LOWEST_TEMPERATURE, heat);
}

function normalised(candidates: Candidate[]): Candidate[] {
  const sum = candidates.reduce((total, [, chance]) => total + chance, 0);
  return candidates.map(([token, chance]) => [token, chance / sum]);
}

function pick(candidates: Candidate[], random: number): Candidate {
  let left = random;
  for (const candidate of candidates) {
    left -= candidate[1];
    if (left <= 0) return candidate;
  }
  return candidates[0] as Candidate;
}
