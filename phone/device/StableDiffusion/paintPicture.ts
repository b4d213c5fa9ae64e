/** Creates a picture from a text with a Stable Diffusion model in ONNX format. */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { ImageNetwork, type Numbers } from './ImageNetwork.ts';
import { Noise } from './Noise.ts';
import { type Meaning, readPrompts } from './readPrompt.ts';
import { ddim, euler, type Sampler, type Schedule, USUAL_SCHEDULE } from './samplers.ts';

export interface PictureOrder {
  folder: string;
  prompt: string;
  negativePrompt: string;
  steps: number;
  cfg: number;
  /** 0 or less uses a random seed. */
  seed: number;
  /** Width and height in pixels. */
  side: number;
  /** Path of the JPEG. */
  target: string;
  threads: number;
}

export interface StepReport {
  step: number;
  totalSteps: number;
  /** Average duration of a step so far. */
  stepsMs: number;
}

const NETWORKS = ['text_encoder', 'unet', 'vae_decoder'];
/** The latent image has one cell for this many pixels (in each direction), with `DEPTH` values. */
const CELL = 8;
const DEPTH = 4;
const SIDES = 64;
const JPEG_QUALITY = 95;

/** Loads one network after the other, to save memory. */
export async function paintPicture(order: PictureOrder, onStep: (report: StepReport) => Promise<void>): Promise<void> {
  const { steps, side, cfg, threads } = order;
  if (side < SIDES || side % SIDES) throw new Error(`Width and height must be multiples of ${SIDES}.`);
  if (steps < 1) throw new Error('The number of steps must be 1 or more.');
  const folder = findNetworks(order.folder);
  const isLarge = existsSync(join(folder, 'text_encoder_2', 'model.onnx'));
  const prompts = cfg > 1 ? [order.prompt, order.negativePrompt] : [order.prompt];
  const meanings = await readPrompts(prompts, folder, isLarge, threads);

  const noise = new Noise(order.seed > 0 ? order.seed : Math.floor(Math.random() * 2 ** 32));
  const sampler = samplerOf(folder, steps, noise);
  const cells = side / CELL;
  const first = noise.normal(DEPTH * cells ** 2).map((value) => value * sampler.start);
  const unet = await ImageNetwork.open(join(folder, 'unet'), threads);
  const painted = await paintSteps({ unet, sampler, meanings, cfg, side }, first, onStep);
  await unet.close();

  const { scaling_factor: scale } = readSettings(folder, 'vae_decoder/config.json', {
    scaling_factor: isLarge ? 0.13025 : 0.18215,
  });
  const decoder = await ImageNetwork.open(join(folder, 'vae_decoder'), threads);
  const shape = [1, DEPTH, cells, cells];
  const latent = { values: painted.map((value) => value / scale), shape };
  const [picture] = (await decoder.run({ latent_sample: latent }, 'sample')) as [Numbers];
  await sharp(pointsOf(picture.values), { raw: { width: side, height: side, channels: 3 } })
    .jpeg({ quality: JPEG_QUALITY, chromaSubsampling: '4:4:4' })
    .toFile(order.target);
}

/** Many archives contain a single folder with the files. */
function findNetworks(folder: string): string {
  const inner = readdirSync(folder, { withFileTypes: true }).filter((entry) => entry.isDirectory());
  const missingIn = (place: string) => NETWORKS.find((name) => !existsSync(join(place, name, 'model.onnx')));
  const found = [folder, ...inner.map(({ name }) => join(folder, name))].find((place) => !missingIn(place));
  if (found) return found;
  throw new Error(
    `This image model can't run on a computer: "${missingIn(folder)}/model.onnx" is missing. Models in ONNX form run, such as "SD1.5 Base".`,
  );
}

function readSettings<Settings extends object>(folder: string, name: string, usual: Settings): Settings {
  const file = join(folder, name);
  return existsSync(file) ? { ...usual, ...JSON.parse(readFileSync(file, 'utf8')) } : usual;
}

function samplerOf(folder: string, steps: number, noise: Noise): Sampler {
  const usual: Schedule & { _class_name?: string } = USUAL_SCHEDULE;
  const schedule = readSettings(folder, 'scheduler/scheduler_config.json', usual);
  return schedule._class_name?.startsWith('EulerAncestral') ? euler(schedule, steps, noise) : ddim(schedule, steps);
}

interface DenoisingOptions {
  unet: ImageNetwork;
  sampler: Sampler;
  /** For the prompt and the negative prompt. */
  meanings: readonly Meaning[];
  cfg: number;
  side: number;
}

async function paintSteps(
  { unet, sampler, meanings, cfg, side }: DenoisingOptions,
  first: Float32Array,
  onStep: (report: StepReport) => Promise<void>,
): Promise<Float32Array> {
  const shape = [1, DEPTH, side / CELL, side / CELL];
  const size: Numbers = { values: Float32Array.of(side, side, 0, 0, side, side), shape: [1, 6] };
  const totalSteps = sampler.times.length;
  let picture = first;
  let warm = 0;
  for (const [i, time] of sampler.times.entries()) {
    const began = performance.now();
    const sample = { values: sampler.input(picture, i), shape };
    const timestep = { values: Float32Array.of(time), shape: [1] };
    const answers: Float32Array[] = [];
    // One prompt at a time is as fast as both together and needs half the memory.
    for (const { words, whole } of meanings) {
      const extra: Record<string, Numbers> = whole ? { text_embeds: whole, time_ids: size } : {};
      const input = { sample, timestep, encoder_hidden_states: words, ...extra };
      const [{ values }] = (await unet.run(input, 'out_sample')) as [Numbers];
      answers.push(values);
    }
    picture = sampler.next(picture, guided(answers, cfg), i);
    const spent = performance.now() - began;
    // Ignores the first step, which takes longer because it allocates memory.
    warm += i ? spent : 0;
    await onStep({ step: i + 1, totalSteps, stepsMs: Math.round(i ? warm / i : spent) });
  }
  return picture;
}

/** Classifier-free guidance. */
function guided([wanted, unwanted]: readonly Float32Array[], cfg: number): Float32Array {
  if (!unwanted) return wanted as Float32Array;
  return unwanted.map((value, i) => value + cfg * (((wanted as Float32Array)[i] as number) - value));
}

/** Converts planes with values from -1 to 1 to RGB pixels. */
function pointsOf(planes: Float32Array): Uint8ClampedArray {
  const count = planes.length / 3;
  const points = new Uint8ClampedArray(planes.length);
  for (let colour = 0; colour < 3; colour++) {
    for (let i = 0; i < count; i++) points[i * 3 + colour] = ((planes[colour * count + i] as number) / 2 + 0.5) * 255;
  }
  return points;
}
