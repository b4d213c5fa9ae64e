/**
 * The samplers that turn noise into a picture. Their settings come from the model's "scheduler/scheduler_config.json".
 */
import type { Noise } from './Noise.ts';

/**
 * Field names are those of the configuration file, so its settings can be used without renaming.
 */
export interface Schedule {
  num_train_timesteps: number;
  beta_start: number;
  beta_end: number;
  beta_schedule: string;
  steps_offset: number;
  set_alpha_to_one: boolean;
  clip_sample: boolean;
  prediction_type: string;
  timestep_spacing?: string;
}

/** The schedule of Stable Diffusion 1.5. */
export const USUAL_SCHEDULE: Schedule = {
  num_train_timesteps: 1000,
  beta_start: 0.00085,
  beta_end: 0.012,
  beta_schedule: 'scaled_linear',
  steps_offset: 1,
  set_alpha_to_one: false,
  clip_sample: false,
  prediction_type: 'epsilon',
};

/**
 * For each step in order, the caller passes the picture through `input`, runs the network at
 * `times[step]`, and gives its answer to `next`.
 */
export interface Sampler {
  /** The timestep for each step of the network. */
  times: number[];
  /** Factor for the initial noise. */
  start: number;
  /** Scales the picture for the network's input. */
  input(picture: Float32Array, step: number): Float32Array;
  /** Computes the picture after a step from the network's output. */
  next(picture: Float32Array, answer: Float32Array, step: number): Float32Array;
}

/** The cumulative products of the alphas. */
function cumulativeAlphas(schedule: Schedule): number[] {
  const { num_train_timesteps: count, beta_start, beta_end, beta_schedule } = schedule;
  const byRoot = beta_schedule === 'scaled_linear';
  if (!byRoot && beta_schedule !== 'linear') {
    throw new Error(`The image model wants the noise schedule "${beta_schedule}", which is not supported.`);
  }
  const power = byRoot ? 2 : 1;
  // "scaled_linear" spaces the square roots of the betas evenly and squares them afterwards. For
  // "linear" the power is 1 and changes nothing.
  const [from, to] = [beta_start, beta_end].map((beta) => beta ** (1 / power)) as [number, number];
  let left = 1;
  return Array.from({ length: count }, (_, i) => {
    // What is left of the picture after i + 1 steps of noise. With a first beta of 0.00085 the
    // list starts at 0.99915 and falls from there.
    left *= 1 - (from + ((to - from) * i) / (count - 1)) ** power;
    return left;
  });
}

/**
 * Returns the timesteps from noisy to clean, so the highest comes first.
 */
function timesOf(schedule: Schedule, steps: number, spacing: string): number[] {
  const { num_train_timesteps: all, steps_offset } = schedule;
  // More steps than timesteps would make the whole-number stride of "leading" 0.
  if (steps > all) throw new Error(`This image model paints in ${all} steps or fewer.`);
  const place = (i: number) => {
    // May give fractions: of 1100 timesteps, 10 steps take 1099, then about 976.9, and end at 0. A
    // single step would divide by 0 and takes the last timestep instead.
    if (spacing === 'linspace') return steps === 1 ? all - 1 : ((all - 1) * (steps - 1 - i)) / (steps - 1);
    // For 1000 timesteps and 10 steps: 999, 899, down to 99.
    if (spacing === 'trailing') return Math.round(all - (i * all) / steps) - 1;
    // For 1000 timesteps, 10 steps and an offset of 1: 901, 801, down to 1.
    return Math.floor(all / steps) * (steps - 1 - i) + steps_offset;
  };
  // The offset can lead past the end: 1000 steps with an offset of 1 would begin at 1000, one
  // beyond the last index.
  return Array.from({ length: steps }, (_, i) => Math.min(place(i), all - 1));
}

export function ddim(schedule: Schedule, steps: number): Sampler {
  const left = cumulativeAlphas(schedule);
  const times = timesOf(schedule, steps, schedule.timestep_spacing ?? 'leading');
  const stride = Math.floor(schedule.num_train_timesteps / steps);
  // Stands for the time after the last step: either no noise at all or the little that the first
  // timestep has.
  const last = schedule.set_alpha_to_one ? 1 : (left[0] as number);
  const isVelocity = schedule.prediction_type === 'v_prediction';
  return {
    times,
    start: 1,
    input: (picture) => picture,
    next(picture, answer, step) {
      const time = times[step] as number;
      const now = left[time] as number;
      // On the last step the index is negative, for example 1 - 100, and finds nothing, so `last`
      // is used.
      const after = left[time - stride] ?? last;
      // A noisy picture is `keep` × clean + `noise` × noise, and the squares of both factors add
      // up to 1.
      const [keep, noise, keepAfter, noiseAfter] = [now, 1 - now, after, 1 - after].map(Math.sqrt) as [
        number,
        number,
        number,
        number,
      ];
      return picture.map((value, i) => {
        const said = answer[i] as number;
        // Solves that sum for the clean picture. With factors 0.8 and 0.6, a value of 1.1 and a
        // predicted noise of 0.5 give (1.1 - 0.3) / 0.8 = 1.
        const found = isVelocity ? keep * value - noise * said : (value - noise * said) / keep;
        const clean = schedule.clip_sample ? Math.max(-1, Math.min(1, found)) : found;
        // Mixes the clean picture with the predicted noise again, at the lower level. A velocity
        // has to be converted to noise first.
        return keepAfter * clean + noiseAfter * (isVelocity ? keep * said + noise * value : said);
      });
    },
  };
}

/** With `noise`, this is the "ancestral" variant, which adds new noise in each step. */
export function euler(schedule: Schedule, steps: number, noise?: Noise): Sampler {
  // The noise relative to the picture: 0.2 left gives √(0.8 / 0.2) = 2.
  const levels = cumulativeAlphas(schedule).map((left) => Math.sqrt((1 - left) / left));
  const spacing = schedule.timestep_spacing ?? 'linspace';
  const times = timesOf(schedule, steps, spacing);
  // Interpolates for fractional times: 976.9 lies nine tenths of the way from level 976 to 977.
  // For whole times both neighbours are the same.
  const levelAt = (time: number) => {
    const below = levels[Math.floor(time)] as number;
    return below + (time % 1) * ((levels[Math.ceil(time)] as number) - below);
  };
  // The 0 at the end lets the last step look up a following level, and makes it end at the clean
  // picture.
  const sigmas = [...times.map(levelAt), 0];
  const first = Math.max(...sigmas);
  return {
    times,
    start: spacing === 'leading' ? Math.sqrt(first ** 2 + 1) : first,
    input(picture, step) {
      // Brings picture and noise together back to the usual spread. At level 0 the factor would be
      // 1.
      const scale = 1 / Math.sqrt((sigmas[step] as number) ** 2 + 1);
      return picture.map((value) => value * scale);
    },
    next(picture, answer, step) {
      const now = sigmas[step] as number;
      const after = sigmas[step + 1] as number;
      const width = now ** 2 + 1;
      // The next level is divided between noise that stays and fresh noise, whose squares add up
      // to its square. From 2 to 1, `fresh` is √(1 × 3 / 4) ≈ 0.866 and `down` is 0.5. Towards 0
      // both are 0.
      const fresh = noise ? Math.min(after, Math.sqrt((after ** 2 * (now ** 2 - after ** 2)) / now ** 2)) : 0;
      const down = Math.sqrt(after ** 2 - fresh ** 2);
      // Draws numbers in each step, even in the last, where they are multiplied by 0.
      const extra = noise?.normal(picture.length);
      return picture.map((value, i) => {
        const said = answer[i] as number;
        const isVelocity = schedule.prediction_type === 'v_prediction';
        const clean = isVelocity ? value / width - (said * now) / Math.sqrt(width) : value - now * said;
        // Goes along the predicted noise from level `now` to `down`. With a value of 3, a level of
        // 2 and an answer of 1, the clean value is 1. Going down to 0.5 gives 3 + 1 × (0.5 - 2) =
        // 1.5.
        return value + ((value - clean) / now) * (down - now) + (extra ? (extra[i] as number) * fresh : 0);
      });
    },
  };
}
