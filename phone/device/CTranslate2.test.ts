import { getPriority } from 'node:os';
import { expect, test } from 'vitest';
import { LTM_SUMMARISER_PATH } from '../../app/config/folders.ts';
import { byteLevelTokenizer, MARKS } from '../../tests/support/byteLevelTokenizer.ts';
import { type ConvertedModel, convertedModel } from '../../tests/support/convertedModel.ts';
import { sentencePieces } from '../../tests/support/sentencePieces.ts';
import { installSummariser } from '../../tests/support/summariserModel.ts';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { openConvertedNetwork } from './CTranslate2/network/openConvertedNetwork.ts';
import { openExportedNetwork } from './CTranslate2/network/openExportedNetwork.ts';

const SUMMARISER = LTM_SUMMARISER_PATH;
const summarise = (text: string) => phone.CTranslate2.summarise_bart(SUMMARISER, text);

async function writeFolder(folder: string, files: Record<string, Uint8Array | object>): Promise<void> {
  await phone.files.makeFolder(folder);
  for (const [name, content] of Object.entries(files)) {
    const bytes = content instanceof Uint8Array ? content : Buffer.from(JSON.stringify(content));
    await phone.files.writeBytes(`${folder}/${name}`, bytes);
  }
}

test('Two exported files sum up texts of any length', async () => {
  await installSummariser(20);
  expect(await summarise('A short text.')).toBe('A short text.');
  expect(await summarise('Ole: Ça va? Mia: Oui, et toi?')).toBe('Ole: Ça va? Mia: Ou');
  expect(await summarise(' ')).toBe('');
  // Its parts' summaries are summed up once more.
  const long = `The first half. ${'x'.repeat(700)}. The second half. ${'y'.repeat(700)}.`;
  expect(await summarise(long)).toMatch(/^The first half/);
});

test('Summaries leave the processor to other programs', async () => {
  await installSummariser();
  await summarise('One.');
  const priorities = [...device.context.modelProcesses].map((id) => getPriority(id));
  expect(Math.max(...priorities)).toBeGreaterThan(getPriority());
});

test('A model can be released while it works, and comes back with the next call', async () => {
  await installSummariser();
  const running = Promise.all([summarise('One.'), summarise('Two.')]);
  await phone.CTranslate2.release_model(SUMMARISER);
  expect(await running).toEqual(['One.', 'Two.']);
  expect(await summarise('Three.')).toBe('Three.');
  device.page.detach();
  await phone.CTranslate2.release_model(SUMMARISER);
  expect(await summarise('Four.')).toBe('Four.');
});

test('A missing or damaged model says so, and is tried again once it is whole', async () => {
  await phone.files.delete(SUMMARISER);
  await phone.CTranslate2.release_model(SUMMARISER);
  await expect(summarise('One.')).rejects.toThrow('bart-large-cnn does not exist');
  await phone.files.makeFolder(SUMMARISER);
  await expect(summarise('One.')).rejects.toThrow('tokenizer.json does not exist');
  const model = convertedModel({ words: 8, positions: 24, isTranslator: false, seed: 1 });
  await writeFolder(SUMMARISER, {
    'tokenizer.json': byteLevelTokenizer([...MARKS, 'a'], []),
    'model.bin': model.slice(0, 900),
  });
  await expect(summarise('a')).rejects.toThrow('model.bin is damaged');
  await installSummariser();
  expect(await summarise('One.')).toBe('One.');
});

// What an independent computation, without a cache and in plain loops, found for these random models.
test.each([
  [1, 'b😀', 'abb abb abb abb abb abb abb abb abb abb ab abb abb ab abb abc'],
  [1, 'c', 'ab ab.........................'],
  [5, 'ab c', '. .  . . . . . . . . . . . . .'],
])('A converted translator writes what its network says (%i, %s)', async (seed, text, translation) => {
  await writeFolder('/documents/opus', {
    'model.bin': convertedModel({ words: 9, positions: 60, isTranslator: true, seed }),
    'source.spm': sentencePieces(['<unk>', '<s>', '</s>', '▁', 'a', 'b', 'c', '.', '▁a', '▁ab']),
    'shared_vocabulary.json': ['</s>', '<unk>', 'b', '▁ab', '▁', 'c', '▁a', 'a', '.'],
  });
  expect(await phone.CTranslate2.translate_opusmt('/documents/opus', text)).toBe(translation);
  await phone.CTranslate2.release_model('/documents/opus');
});

test.each([
  [6, 'ab c', 'cccbbcc'],
  [7, 'cab bac', 'bbbc   b'],
  [7, 'cc a ba', 'bbccbbb'],
])('A converted summariser writes what its network says (%i, %s)', async (seed, text, summary) => {
  await writeFolder('/documents/bart', {
    'model.bin': convertedModel({ words: 8, positions: 24, isTranslator: false, seed }),
    'tokenizer.json': byteLevelTokenizer([...MARKS, 'Ġ', 'a', 'b', 'c'], []),
    'generation_config.json': { min_length: 4, max_length: 12, max_position_embeddings: 24 },
  });
  expect(await phone.CTranslate2.summarise_bart('/documents/bart', text)).toBe(summary);
  await phone.CTranslate2.release_model('/documents/bart');
});

test('Weights of 8 and 16 bits say nearly the same as whole ones', async () => {
  const networkOf = async (precision: ConvertedModel['precision'] & string) => {
    const folder = `/documents/${precision}`;
    await writeFolder(folder, {
      'model.bin': convertedModel({ words: 50, positions: 20, isTranslator: true, seed: 3, precision }),
    });
    return openConvertedNetwork(await device.context.appPaths.real(folder));
  };
  const likelihoods = async (precision: ConvertedModel['precision'] & string) => {
    const network = await networkOf(precision);
    const decoder = await network.read([5, 40, 17, 0]);
    await decoder.step([0], [0]);
    const [row = []] = await decoder.step([9], [0]);
    await network.release();
    return row;
  };
  const exact = await likelihoods('float32');
  const furthest = async (precision: ConvertedModel['precision'] & string) =>
    Math.max(...(await likelihoods(precision)).map((one, i) => Math.abs(one - (exact[i] as number))));
  expect(await furthest('float16')).toBeLessThan(0.02);
  expect(await furthest('int8')).toBeLessThan(0.5);
});

test('Each beam remembers its own tokens, in whatever order the beams go on', async () => {
  await installSummariser();
  const real = await device.context.appPaths.real(SUMMARISER);
  const files = ['encoder_model_quantized.onnx', 'decoder_model_merged_quantized.onnx'].map(
    (name) => `${real}/${name}`,
  );
  const network = await openExportedNetwork(files[0] ?? '', files[1] ?? '', 1024);
  const decoder = await network.read([0, 50, 2]);
  await decoder.step([2], [0]);
  await decoder.step([10, 20], [0, 0]);
  const beams = await decoder.step([11, 21, 12], [1, 0, 1]);
  // This model finds likelier what a beam has said.
  const remembered = beams.map((next) => {
    const unknown = next[100] as number;
    return [10, 11, 12, 20, 21].filter((token) => (next[token] as number) > unknown);
  });
  expect(remembered).toEqual([
    [11, 20],
    [10, 21],
    [12, 20],
  ]);
  await network.release();
});
