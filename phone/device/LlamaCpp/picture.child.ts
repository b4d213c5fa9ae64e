/*
 * Answers a single picture request: the picture becomes a PNG inside a data URL, a vision model
 * describes it on the processor, and the text goes back to the parent. A failure at any step is
 * sent as an error message, so that the parent learns the reason instead of only seeing the
 * process end.
 */
import { stat } from 'node:fs/promises';
import { createRequire } from 'node:module';
import sharp from 'sharp';
import { LENIENT } from '../shared/imageOptions.ts';
import { endWithDevice } from '../shared/serveProcess.ts';
import type { PictureAnswer } from './describePicture.ts';
import type { PictureRequest } from './protocol.ts';
import { threadsFor } from './threads.ts';

/** The parts of the vision library that are used here. */
interface SeeingModel {
  initMultimodal(options: { path: string; use_gpu: boolean }): Promise<boolean>;
  completion(options: Record<string, unknown>): Promise<{ text: string }>;
}
interface Library {
  loadModel(options: Record<string, unknown>): Promise<SeeingModel>;
}

const QUESTION = 'Describe this image';
const LONGEST_ANSWER = 300;
/** In pixels. The models don't use more. */
const LONGEST_SIDE = 1024;

async function describe({ model: file, image, projector }: PictureRequest): Promise<string> {
  // Loaded here and not at the top, so that a library that fails to load is reported like any
  // other error.
  const { loadModel } = createRequire(import.meta.url)('@fugood/llama.node') as Library;
  const threads = threadsFor((await stat(file)).size);
  const model = await loadModel({ model: file, n_ctx: 4096, ctx_shift: false, n_gpu_layers: 0, n_threads: threads });
  // Must come before the completion, whose message contains an image.
  if (!(await model.initMultimodal({ path: projector, use_gpu: false }))) {
    throw new Error("The vision model doesn't fit the language model.");
  }
  const content = [
    { type: 'image_url', image_url: { url: await plainPicture(image) } },
    { type: 'text', text: QUESTION },
  ];
  const { text } = await model.completion({
    messages: [{ role: 'user', content }],
    temperature: 0.2,
    n_predict: LONGEST_ANSWER,
    // Both are on by default.
    dry_multiplier: 0,
    xtc_probability: 0,
  });
  return text.trim();
}

/** Rotates and shrinks the picture, and converts it to a format that the library supports. */
async function plainPicture(image: string): Promise<string> {
  // Keeps the proportions: 4000 × 3000 pixels become 1024 × 768, while 800 × 600 stay as they are.
  const size = { width: LONGEST_SIDE, height: LONGEST_SIDE, fit: 'inside', withoutEnlargement: true } as const;
  // `rotate` without an angle applies the orientation stored in the picture, which the PNG would
  // otherwise lose. Transparent parts become white, because they would turn black by default.
  const picture = await sharp(image, LENIENT).rotate().resize(size).flatten({ background: 'white' }).png().toBuffer();
  return `data:image/png;base64,${picture.toString('base64')}`;
}

process.once('message', async (request: PictureRequest) => {
  const answer: PictureAnswer = await describe(request).then(
    (text) => ({ text }),
    (error) => ({ error: error instanceof Error ? error.message : String(error) }),
  );
  process.send?.(answer);
});
endWithDevice();
