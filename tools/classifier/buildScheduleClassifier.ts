/**
 * Creates the model that recognises instructions and questions about schedules: `npx tsx
 * tools/classifier/buildScheduleClassifier.ts`.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { FLOAT, INT64, node, onnxFile, STRING, tensor, value } from '../../phone/device/onnx/onnxFile.ts';

const FILE = join(import.meta.dirname, '..', '..', 'app', 'assets', 'models', 'tfidf.onnx');

/** The scores of each word for the classes of `ClassifierLabel`. */
const WORDS: Record<string, [none: number, instruction: number, query: number]> = {
  remind: [0, 3, 0],
  reminder: [0, 2, 0],
  schedule: [0, 1.5, 1],
  reschedule: [0, 3, 0],
  alarm: [0, 1.5, 0.5],
  appointment: [0, 1, 1],
  meeting: [0, 1, 1],
  book: [0, 0.6, 0],
  plan: [0, 0.6, 0],
  cancel: [0, 1, 0],
  calendar: [0, 0.8, 0.8],
  tomorrow: [0, 0.3, 0.3],
  when: [0, 0, 0.9],
  what: [0, 0, 0.4],
  do: [0, 0, 0.3],
  have: [0, 0, 0.3],
  free: [0, 0, 0.8],
  busy: [0, 0, 0.8],
};
/** The scores of a text without any of these words. */
const HABIT = [1.2, 0, 0];

const words = Object.keys(WORDS);
const model = onnxFile({
  inputs: [value('input', STRING, [1, 1])],
  outputs: [value('label', INT64, [1])],
  constants: [
    tensor('list', INT64, [1], [-1]),
    tensor('weights', FLOAT, [words.length, HABIT.length], Object.values(WORDS).flat()),
    tensor('habit', FLOAT, [HABIT.length], HABIT),
  ],
  nodes: [
    node('Reshape', ['input', 'list'], ['text']),
    node(
      'Tokenizer',
      ['text'],
      ['words'],
      { mark: { int: 0 }, mincharnum: { int: 1 }, pad_value: { text: '#' }, tokenexp: { text: '[a-z0-9]+' } },
      true,
    ),
    node('TfIdfVectorizer', ['words'], ['counts'], {
      mode: { text: 'TF' },
      min_gram_length: { int: 1 },
      max_gram_length: { int: 1 },
      max_skip_count: { int: 0 },
      ngram_counts: { ints: [0] },
      ngram_indexes: { ints: words.map((_, place) => place) },
      pool_strings: { texts: words },
    }),
    node('MatMul', ['counts', 'weights'], ['evidence']),
    node('Add', ['evidence', 'habit'], ['scores']),
    node('ArgMax', ['scores'], ['label'], { axis: { int: 1 }, keepdims: { int: 0 } }),
  ],
});
await writeFile(FILE, model);
console.log(`${FILE}: ${model.length} bytes`);
