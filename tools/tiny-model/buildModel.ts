/**
 * Trains the small chat model of the tests on the dialogues of corpus.ts and writes it as a GGUF file, with a second
 * file beside it ("-mmproj") that lets it see colours. Takes ten minutes on eight cores:
 *
 *   npx tsx tools/tiny-model/buildModel.ts tests/fixtures/tiny-chat.gguf
 *
 * The last step should report at least 99 % right. The same code and Node version always give the same file.
 */
import { once } from 'node:events';
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads';
import { converse, randomFrom } from './conversation.ts';
import { initialise, startCopying } from './firstWeights.ts';
import { writeGguf } from './gguf.ts';
import { type Lesson, learn } from './learn.ts';
import { at } from './matrices.ts';
import { NORM_EPSILON } from './norm.ts';
import { saveProjector } from './projector.ts';
import { countWeights, layoutOf, type Shape } from './shape.ts';
import { Tokenizer, TURN_END } from './tokenizer.ts';

const CONTEXT = 8192;
/** The number of parallel workers is fixed, so that the result is the same on every machine. */
const LEARNERS = 8;
/**
 * Lengths of the conversations in a batch. Most are short to learn fast. Some are long, so that long system texts work
 * too.
 */
const LENGTHS = [2048, 256, 256, 256, 1024, 256, 256, 256];
const WARM_UP = 100;
const LEARNING_RATE = 4e-3;
const LONGEST_GRADIENT = 1;

/** Starts this file in a worker. Workers don't inherit the TypeScript loader. */
const LEARNER = `import('tsx/esm/api').then((tsx) => { tsx.register(); return import(${JSON.stringify(import.meta.url)}); })`;

const tokenizer = new Tokenizer();
const shape: Shape = {
  vocabulary: tokenizer.tokens.length,
  width: 64,
  headWidth: 32,
  layers: 3,
  hidden: 160,
  ropeBase: 10000,
};
const size = countWeights(shape);

interface Learner {
  weights: SharedArrayBuffer;
  gradient: SharedArrayBuffer;
  index: number;
}

function runLearner({ weights, gradient, index }: Learner): void {
  const sum = new Float64Array(gradient);
  parentPort?.on('message', (step: number) => {
    const random = randomFrom(step * LEARNERS + index);
    const { tokens, targets } = converse(tokenizer, LENGTHS[step % LENGTHS.length] as number, random);
    sum.fill(0);
    parentPort?.postMessage(learn(tokens, targets, new Float64Array(weights), sum, shape));
  });
}

async function train(weights: Float64Array, shared: SharedArrayBuffer, steps: number): Promise<void> {
  const learners = Array.from({ length: LEARNERS }, (_, index) => {
    const gradient = new SharedArrayBuffer(size * 8);
    const worker = new Worker(LEARNER, { eval: true, workerData: { weights: shared, gradient, index } });
    const run = async (step: number): Promise<Lesson> => {
      worker.postMessage(step);
      const [report] = await once(worker, 'message'); // Rejects when the worker fails.
      return report;
    };
    return { worker, run, gradient: new Float64Array(gradient) };
  });
  const mean = new Float64Array(size);
  const square = new Float64Array(size);
  const total = new Float64Array(size);
  const started = performance.now();
  for (let step = 1; step <= steps; step++) {
    const reports = await Promise.all(learners.map(({ run }) => run(step)));
    const learned = reports.reduce((sum, report) => sum + report.learned, 0);
    let squares = 0;
    for (let i = 0; i < size; i++) {
      let sum = 0;
      for (const { gradient } of learners) sum += at(gradient, i);
      total[i] = sum / learned;
      squares += (sum / learned) ** 2;
    }
    // The Adam optimiser, with gradient clipping and a learning rate that first rises and then falls to zero.
    const cut = Math.min(1, LONGEST_GRADIENT / Math.sqrt(squares));
    const rate = LEARNING_RATE * Math.min(1, step / WARM_UP) * 0.5 * (1 + Math.cos((Math.PI * step) / steps));
    for (let i = 0; i < size; i++) {
      const gradient = at(total, i) * cut;
      mean[i] = at(mean, i) + 0.1 * (gradient - at(mean, i));
      square[i] = at(square, i) + 0.02 * (gradient * gradient - at(square, i));
      const meanNow = at(mean, i) / (1 - 0.9 ** step);
      const squareNow = at(square, i) / (1 - 0.98 ** step);
      weights[i] = at(weights, i) - (rate * meanNow) / (Math.sqrt(squareNow) + 1e-9);
    }
    if (step % 100 === 0 || step === steps) {
      const loss = reports.reduce((sum, report) => sum + report.loss, 0) / learned;
      const right = reports.reduce((sum, report) => sum + report.right, 0) / learned;
      const seconds = (performance.now() - started) / 1000;
      console.log(`step ${step}: loss ${loss.toFixed(4)}, right ${(100 * right).toFixed(1)}%, ${seconds.toFixed(0)} s`);
    }
  }
  await Promise.all(learners.map(({ worker }) => worker.terminate()));
}

function save(path: string, weights: Float64Array): void {
  const { tokens } = tokenizer;
  const turnEnd = tokens.findIndex(({ text }) => text === TURN_END);
  writeGguf(
    path,
    {
      'general.architecture': { type: 'string', value: 'llama' },
      'general.name': { type: 'string', value: 'Tiny chat model for tests' },
      'llama.context_length': { type: 'uint32', value: CONTEXT },
      'llama.embedding_length': { type: 'uint32', value: shape.width },
      'llama.block_count': { type: 'uint32', value: shape.layers },
      'llama.feed_forward_length': { type: 'uint32', value: shape.hidden },
      'llama.attention.head_count': { type: 'uint32', value: shape.width / shape.headWidth },
      'llama.attention.layer_norm_rms_epsilon': { type: 'float32', value: NORM_EPSILON },
      'llama.rope.dimension_count': { type: 'uint32', value: shape.headWidth },
      'llama.rope.freq_base': { type: 'float32', value: shape.ropeBase },
      'tokenizer.ggml.model': { type: 'string', value: 'llama' },
      'tokenizer.ggml.tokens': { type: 'strings', value: tokens.map(({ text }) => text) },
      'tokenizer.ggml.scores': { type: 'float32s', value: tokens.map(({ score }) => score) },
      'tokenizer.ggml.token_type': { type: 'int32s', value: tokens.map(({ kind }) => kind) },
      'tokenizer.ggml.eos_token_id': { type: 'uint32', value: turnEnd },
      'tokenizer.ggml.add_bos_token': { type: 'bool', value: false },
      'tokenizer.ggml.add_space_prefix': { type: 'bool', value: false },
      'tokenizer.chat_template': {
        type: 'string',
        value:
          '{% for message in messages %}<|im_start|>{{ message.role }}\n{{ message.content }}<|im_end|>\n{% endfor %}' +
          '{% if add_generation_prompt %}<|im_start|>assistant\n{% endif %}',
      },
    },
    layoutOf(shape).map(({ name, rows, columns, offset }) => ({
      name,
      sizes: rows > 1 ? [columns, rows] : [columns],
      values: weights.subarray(offset, offset + rows * columns),
    })),
  );
}

if (isMainThread) {
  const [path = 'tests/fixtures/tiny-chat.gguf', steps = '1100'] = process.argv.slice(2);
  const shared = new SharedArrayBuffer(size * 8);
  const weights = new Float64Array(shared);
  initialise(weights, shape, randomFrom(1));
  startCopying(weights, shape, randomFrom(2));
  console.log(`${size} weights, ${shape.vocabulary} tokens`);
  await train(weights, shared, Number(steps));
  save(path, weights);
  const projectorPath = path.replace(/(\.gguf)?$/, '-mmproj.gguf');
  saveProjector(projectorPath, tokenizer, weights.subarray(0, shape.vocabulary * shape.width), shape.width);
  console.log(`Written: ${path}, ${projectorPath}`);
} else {
  runLearner(workerData as Learner);
}
