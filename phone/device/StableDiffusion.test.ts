/*
 * Runs image generation on small model files whose results can be calculated by hand. The expected
 * picture is computed from the prompt's tokens, the starting noise and the sampling formulas, then
 * compared with the painted file cell by cell. Further tests cover stopping, repeatable seeds,
 * background events and error messages. The tests share one phone and device, so each installs its
 * model under its own name.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import {
  DEPTH,
  END,
  factorOf,
  type ImageModelForm,
  MIX,
  START,
  tokenId,
  WIDTH,
  writeImageModel,
} from '../../tests/support/imageModel.ts';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import type { GenerationArguments } from '../ports/StableDiffusion.ts';
import { Noise } from './StableDiffusion/Noise.ts';

const SIDE = 128;
/**
 * A cell covers 8 by 8 pixels, so there are 16 on each side.
 */
const CELLS = SIDE / 8;
const STEPS = 10;
const CFG = 3;

await phone.files.makeFolder('/caches/gen');

async function install(name: string, form: ImageModelForm = {}): Promise<string> {
  const folder = `/documents/app-data/sd/${name}`;
  await writeImageModel(await device.context.appPaths.real(folder), form);
  return folder;
}

/**
 * The prompts here must agree with WANTED and UNWANTED below, from which the expected picture is
 * calculated.
 */
const order = (folder: string, changes: { seed?: number; steps?: number; type?: number } = {}): GenerationArguments => {
  const { type = 0, steps = STEPS, seed = 7 } = changes;
  return [type, folder, steps, 'a (red:1.5) cat', 'dim', CFG, seed, SIDE];
};

type Token = [token: string, weight: number];
/**
 * The last letter carries the end-of-word mark: "cat" becomes "c", "a" and "t</w>", each with the
 * word's weight.
 */
const letters = (word: string, weight = 1): Token[] =>
  Array.from(word, (letter, i) => [i === word.length - 1 ? `${letter}</w>` : letter, weight]);
const WANTED = [...letters('a'), ...letters('red', 1.5), ...letters('cat')];
const UNWANTED = letters('dim');

/** What the tokens wish for each number of a cell, by the plain formulas. */
function wishesOf(tokens: Token[], { isLarge }: ImageModelForm): number[] {
  const row = [{ id: START, weight: 1 }, ...tokens.map(([token, weight]) => ({ id: tokenId(token), weight }))];
  // A place filled with the filling token would add sin(0) = 0, so the padding can be left out of
  // the sum.
  const sum = (filling: number, place: number, isWeighed: boolean) => {
    const all = [...row, { id: END, weight: 1 }];
    return all.reduce(
      (total, { id, weight }) => total + Math.sin((id - filling) * factorOf(place)) * (isWeighed ? weight : 1),
      0,
    );
  };
  const positions = Array.from({ length: WIDTH }, (_, place) => place);
  const total = (isWeighed: boolean) => positions.reduce((all, place) => all + sum(END, place, isWeighed), 0);
  // Scales the weighted values so that their total equals the unweighted one. The large form does
  // without this.
  const share = isLarge ? 1 : total(false) / total(true);
  const second = tokenId('!');
  return Array.from({ length: DEPTH }, (_, place) => {
    const first = (share * sum(END, place, true)) / 77;
    if (!isLarge) return first;
    const whole = positions.reduce((all, each) => all + sum(second, each, false) / 77 / WIDTH, 0);
    // The last term is the same for both prompts: 512 / 6 / 1024, about 0.083. It cancels out in
    // their difference but stays in the unwanted prompt's own value.
    return first + sum(second, place, true) / 77 + whole + (4 * SIDE) / 6 / 1024;
  });
}

/** The brightness of each cell. */
function expectedPicture(form: ImageModelForm, seed: number): number[] {
  const [wanted, unwanted] = [WANTED, UNWANTED].map((tokens) => wishesOf(tokens, form)) as [number[], number[]];
  // Running product of 1 - beta. Entry 0 is 1, so the value after time t is at index t + 1.
  const left = [1];
  for (let i = 0; i < 1000; i++) {
    const beta = (Math.sqrt(0.00085) + (i / 999) * (Math.sqrt(0.012) - Math.sqrt(0.00085))) ** 2;
    left.push((left[i] as number) * (1 - beta));
  }
  const count = CELLS ** 2;
  const stride = 1000 / STEPS;
  const painted = Array.from(new Noise(seed).normal(DEPTH * count), (start, i) => {
    // The numbers are stored place by place, 256 cells each: index 300 is cell 44 of place 1.
    const place = Math.floor(i / count);
    const [more, less] = [wanted[place] as number, unwanted[place] as number];
    let cell = start;
    // With 10 steps the stride is 100, and the times run 901, 801 and so on down to 1.
    for (let time = 1000 - stride + 1; time > 0; time -= stride) {
      const noise = 0.875 * cell + less + CFG * (more - less) + time / 5000;
      const now = left[time + 1] as number;
      // The last step would go to -99, so it is held at 0 and uses entry 1.
      const after = left[Math.max(time - stride, 0) + 1] as number;
      // A DDIM step: the noise is removed to estimate the clean cell, then a smaller share of it
      // is added back for the next time.
      cell = (Math.sqrt(after) * (cell - Math.sqrt(1 - now) * noise)) / Math.sqrt(now) + Math.sqrt(1 - after) * noise;
    }
    return cell / (form.isLarge ? 0.13025 : 0.18215);
  });
  // Uses the same colour shares as brightness below; otherwise the two results could not be
  // compared.
  return Array.from({ length: count }, (_, cell) =>
    [0.299, 0.587, 0.114].reduce((sum, share, colour) => {
      const mixed = [0, 1, 2, 3].reduce(
        (all, place) => all + (MIX[colour * DEPTH + place] as number) * (painted[place * count + cell] as number),
        0,
      );
      // Maps -1 to 1 onto 0 to 255, so 0 gives 127.5. Each colour is limited before mixing, as a
      // picture can't store values beyond this range.
      return sum + share * Math.max(0, Math.min(255, (mixed / 2 + 0.5) * 255));
    }, 0),
  );
}

async function brightness(path: string): Promise<number[]> {
  const { data, info } = await sharp(await phone.files.readBytes(path))
    .raw()
    .toBuffer({ resolveWithObject: true });
  // The cell arithmetic below holds just for this size.
  expect([info.width, info.height]).toEqual([SIDE, SIDE]);
  const cells = Array<number>(CELLS ** 2).fill(0);
  for (let i = 0; i < SIDE ** 2; i++) {
    // Pixel 1300 is in row 10 and column 20, so it belongs to cell 1 * 16 + 2 = 18.
    const cell = Math.floor(i / SIDE / 8) * CELLS + Math.floor((i % SIDE) / 8);
    const [red = 0, green = 0, blue = 0] = data.subarray(i * 3);
    cells[cell] = (cells[cell] as number) + (0.299 * red + 0.587 * green + 0.114 * blue) / 64;
  }
  return cells;
}

test.each<[string, ImageModelForm]>([
  ['numbers of 32 bits', {}],
  ['numbers of 16 bits', { isHalf: true }],
  ['two text encoders', { isLarge: true }],
])('A model with %s paints what its networks say', async (name, form) => {
  const folder = await install(name, form);
  const steps: [string, number, number][] = [];
  const stop = phone.StableDiffusion.on('SD_PROGRESS', ({ step, totalSteps }, { run }) => {
    steps.push([run, step, totalSteps]);
  });
  const path = await phone.StableDiffusion.generateImage(...order(folder), '/caches/gen', 'mine');
  stop();
  const [found, expected] = [await brightness(path), expectedPicture(form, 7)];
  // Judges by the worst cell, so that one wrong area can't hide in an average.
  const furthest = Math.max(...found.map((one, i) => Math.abs(one - (expected[i] as number))));
  expect(furthest).toBeLessThan(1.5);
  // An almost even picture would make the comparison above say little, so the expected one must
  // have contrast.
  expect(Math.max(...expected) - Math.min(...expected)).toBeGreaterThan(40);
  // Also proves that steps count from 1, come in order and carry the name of their run.
  expect(steps).toEqual(Array.from({ length: STEPS }, (_, i) => ['mine', i + 1, STEPS]));
});

test('A stop ends its own run at once, waiting or not; a seed gives its picture again', async () => {
  const folder = await install('seeds');
  const { StableDiffusion: painter } = phone;
  const paint = (run: string, changes?: object) => painter.generateImage(...order(folder, changes), '/caches/gen', run);
  // Listens before any run starts, so that the first progress event can't be missed.
  const begun = new Promise((resolve) => painter.on('SD_PROGRESS', resolve));
  // With 900 steps, this run should still be busy when it is stopped.
  const first = paint('first', { steps: 900 });
  const waiting = paint('waiting');
  const others = [5, 5, 6].map((seed) => paint(`${seed}`, { seed }));
  await painter.stopImage('waiting');
  await expect(waiting).rejects.toThrow('The picture was stopped.');
  // From here on the first run is known to be painting, so the time measured below is that of
  // stopping a run in progress.
  await begun;
  const before = performance.now();
  await painter.stopImage('first');
  await expect(first).rejects.toThrow('The picture was stopped.');
  expect(performance.now() - before).toBeLessThan(500);
  const [a, b, c] = await Promise.all((await Promise.all(others)).map((path) => phone.files.readBase64(path)));
  // Equal seeds must give identical files, byte for byte.
  expect(a).toBe(b);
  expect(a).not.toBe(c);
});

test('A background run is done when started, and ends in one event', async () => {
  const folder = await install('background');
  const heard: [string, string, string][] = [];
  const { StableDiffusion: painter } = phone;
  painter.on('SD_DONE', (path, { run }) => heard.push(['done', run, path]));
  painter.on('SD_ERROR', (message, { run }) => heard.push(['error', run, message]));
  await painter.generateImageWidget(...order(folder), 'good');
  // A missing model doesn't reject this call; its failure arrives as an event.
  await painter.generateImageWidget(...order('/documents/app-data/sd/none'), 'bad');
  // Both calls have resolved, yet neither run has reported an end.
  expect(heard).toEqual([]);
  await expect.poll(() => heard.length, { timeout: 20_000 }).toBe(2);
  // Sorted because either run may end first; "done" comes before "error".
  expect(heard.toSorted()).toEqual([
    ['done', 'good', expect.stringMatching(/^\/caches\/gen\/.+\.jpg$/)],
    ['error', 'bad', 'none does not exist'],
  ]);
  // Comes last in this test, because the refusal stays set on the shared device. Here the call
  // itself rejects.
  device.context.permissionAnswers.set('appearOnTop', false);
  await expect(painter.generateImageWidget(...order(folder), 'refused')).rejects.toThrow(/^MISSING_PERMISSION$/);
});

test('What is wrong with a model is said, and a run for a neural processor is logged', async () => {
  const paint = (folder: string, type = 0, steps = STEPS) =>
    phone.StableDiffusion.generateImage(...order(folder, { type, steps }), '/caches/gen');
  const folder = await install('damaged');
  await expect(paint(folder, 0, 1001)).rejects.toThrow('1000 steps or fewer');
  // The network is first made unreadable and later deleted, as the two cases have different
  // messages.
  await phone.files.writeText(`${folder}/unet/model.onnx`, 'no network');
  await expect(paint(folder, 5)).rejects.toThrow('"unet/model.onnx" can\'t be loaded');
  await phone.files.delete(`${folder}/unet`);
  await expect(paint(folder)).rejects.toThrow('can\'t run on a computer: "unet/model.onnx" is missing');
  // Polls because the log may be written after the call has rejected.
  await expect.poll(() => phone.files.readText('/caches/logs/sd-qnn.log')).toContain('failed: The image model');
  // The word "cat" is in the prompt, so this checks that the prompt stays out of the log.
  expect(await phone.files.readText('/caches/logs/sd-qnn.log')).not.toContain('cat');
});
