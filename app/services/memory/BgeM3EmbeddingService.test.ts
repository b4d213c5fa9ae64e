import { expect, onTestFinished, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { installEmbeddingModel } from '../../../tests/support/embeddingModel.ts';
import { LTM_PATH } from '../../config/folders.ts';
import { BgeM3EmbeddingService } from './BgeM3EmbeddingService.ts';

test.each([
  ['Two  dogs,\none CAT!', 'two dogs one cat'],
  ['<think>What\ndogs?</think>snake_case', 'snake case'],
  ['Ça va, Łódź?', 'ça va łódź'],
  ['Привет, мир! 東京へ行く。 반가워요 👋', 'привет мир 東京へ行く 반가워요'],
  ['हिन्दी', 'हिन्दी'],
  ['?!…', ''],
])('%j is embedded as %j', (text, clean) => {
  expect(BgeM3EmbeddingService.sanitiseText(text)).toBe(clean);
});

test('A text becomes a vector by what its beginning means', async () => {
  await installEmbeddingModel([['dog', 'puppy'], ['car'], ['собака']]);
  const service = await BgeM3EmbeddingService.createInstance();
  const dog = await service.getEmbeddingsBge('A dog!');
  expect(dog).toHaveLength(1024);
  expect(await service.getEmbeddingsBge('the puppy')).toEqual(dog);
  expect(await service.getEmbeddingsBge(`the puppy${' '.repeat(1024)}car`)).toEqual(dog);
  expect(await service.getEmbeddingsBge('car')).not.toEqual(dog);
  expect((await service.getEmbeddingsBge('Собака'))[2]).toBe(1);
  expect(await service.getEmbeddingsBge('')).toHaveLength(1024);
  await service.dispose();
});

test('Services share one loaded model, which stays for a while after the last one', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  await installEmbeddingModel([['dog']]);
  const load = vi.spyOn(phone.onnx, 'createSession');
  const release = vi.spyOn(phone.onnx, 'release');
  const [first, second] = await Promise.all([
    BgeM3EmbeddingService.createInstance(),
    BgeM3EmbeddingService.createInstance(),
  ]);
  await first.dispose();
  await first.dispose();
  await expect(first.getEmbeddingsBge('dog')).rejects.toThrow('Model is not loaded');
  await vi.runAllTimersAsync();
  expect((await second.getEmbeddingsBge('dog'))[0]).toBe(1);
  await second.dispose();
  await (await BgeM3EmbeddingService.createInstance()).dispose();
  expect([load.mock.calls.length, release.mock.calls.length]).toEqual([1, 0]);
  await vi.runAllTimersAsync();
  expect([load.mock.calls.length, release.mock.calls.length]).toEqual([1, 1]);
});

test('A missing or damaged model says so, and is tried again once it is there', async () => {
  await phone.files.delete(`${LTM_PATH}/bge_quantized.onnx`);
  expect(await BgeM3EmbeddingService.isModelDownloaded()).toBe(false);
  await expect(BgeM3EmbeddingService.createInstance()).rejects.toThrow(
    'Embedding model not found. Make sure you have enabled the Long-term Memory mini-app.',
  );
  await phone.files.writeText(`${LTM_PATH}/bge_quantized.onnx`, 'half a model');
  await expect(BgeM3EmbeddingService.createInstance()).rejects.toThrow();
  await installEmbeddingModel([['dog']]);
  await (await BgeM3EmbeddingService.createInstance()).dispose();
});
