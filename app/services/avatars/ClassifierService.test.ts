/*
 * Tests the classifier through its public methods, with small ONNX models that are written to the
 * folder where the services look for them. The emotion model and its tokenizer are written once
 * and shared by the tests, so a test that moves a file has to put it back. The "bge" test builds
 * its own two models. After each test the shared classifier is dropped, so the next test loads its
 * models anew.
 */
import { afterEach, beforeAll, describe, expect, test } from 'vitest';
import { FLOAT, INT64, node, onnxFile, tensor, value } from '../../../phone/device/onnx/onnxFile.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { emotionModel } from '../../../tests/support/emotionModel.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import { ClassifierLabel, ClassifierType, SENTIMENT_LABELS, type SentimentScores } from '../../models/sentiments.ts';
import { BgeSmallEnEmbeddingService } from './BgeSmallEnEmbeddingService.ts';
import { ClassifierService } from './ClassifierService.ts';

const DATA = `${APP_DATA_PATH}/characterexpressions`;
const { BASIC_SENTIMENT, BGE_SENTIMENT, ROBERTA_SENTIMENT } = ClassifierType;

/**
 * Index of an emotion in the list of labels. The classifier uses the same index to find its
 * probability in the model's output.
 */
const place = (label: (typeof SENTIMENT_LABELS)[number]) => SENTIMENT_LABELS.indexOf(label);
/**
 * In a tie the earlier label wins, because only a greater score replaces the best one.
 */
const strongest = (scores: SentimentScores) =>
  SENTIMENT_LABELS.reduce((best, label) => (scores[label] > scores[best] ? label : best));

beforeAll(async () => {
  await phone.files.makeFolder(DATA);
  const files = emotionModel({ happy: place('joy'), lost: place('grief') });
  await phone.files.writeBytes(`${DATA}/model_quantized.onnx`, files['model_quantized.onnx']);
  await phone.files.writeText(`${DATA}/tokenizer.json`, files['tokenizer.json']);
});
afterEach(() => ClassifierService.dispose());

test.each([
  ["I'm so happy today!", 'joy'],
  ['My dog died yesterday.', 'sadness'],
  ["I don't like it", 'sadness'],
  ["I'm not sure, but I love you", 'joy'],
  ['What time is it?', 'neutral'],
  ['', 'neutral'],
] as const)('By its words, "%s" is %s and nothing else', async (text, label) => {
  const scores = await (await ClassifierService.getInstance(BASIC_SENTIMENT)).getSentiment(text);
  // Compares the order of the keys too, and makes sure that labels without a finding are present.
  expect(Object.keys(scores)).toEqual([...SENTIMENT_LABELS]);
  expect(Object.entries(scores).filter(([, score]) => score > 0)).toEqual([[label, 1]]);
});

describe('The emotion model', () => {
  test('gives each emotion its share, and reads the end of a long text', async () => {
    const classifier = await ClassifierService.getInstance(ROBERTA_SENTIMENT);
    const scores = await classifier.getSentiment("I'm so happy today!");
    expect(strongest(scores)).toBe('joy');
    // The scores are rounded fractions, so their sum may miss 1 by a little.
    expect(Object.values(scores).reduce((sum, score) => sum + score)).toBeCloseTo(1);

    // The 600 repeated words push the text over the limit of 512 tokens. The classifier keeps the
    // last ones, so "happy" at the beginning is cut off and "lost" at the end decides.
    const long = `Once I was happy. ${'la '.repeat(600)}Now all is lost`;
    expect(strongest(await classifier.getSentiment(long))).toBe('grief');
  });

  test('is loaded again when the phone has lost it, and stays while the mode changes', async () => {
    const classifier = await ClassifierService.getInstance(ROBERTA_SENTIMENT);
    // The classifier was fetched before the loss and isn't fetched again, so the model has to come
    // back during `getSentiment` itself.
    device.page.detach();
    expect(strongest(await classifier.getSentiment('So happy'))).toBe('joy');

    // The result isn't needed: the call changes the mode of the shared instance, which
    // `classifier` already refers to.
    await ClassifierService.getInstance(BASIC_SENTIMENT);
    // Exactly 1 shows that the basic mode answered. The model spreads its shares over all labels,
    // so its joy stays below 1.
    expect((await classifier.getSentiment('So happy')).joy).toBe(1);
    await ClassifierService.getInstance(ROBERTA_SENTIMENT);
    expect((await classifier.getSentiment('So happy')).joy).toBeLessThan(1);
  });

  test('is named when it is missing, and the list of words still serves', async () => {
    await phone.files.move(`${DATA}/model_quantized.onnx`, `${DATA}/away`);
    // The calls run in turn, so the second one also shows that a failed load doesn't block the
    // queue. `allSettled` keeps the rejection as a value, so the file is back in place before an
    // expectation can fail.
    const [missing, words] = await Promise.allSettled([
      ClassifierService.getInstance(ROBERTA_SENTIMENT),
      ClassifierService.getInstance(BASIC_SENTIMENT),
    ]);
    await phone.files.move(`${DATA}/away`, `${DATA}/model_quantized.onnx`);
    expect(missing).toMatchObject({ reason: new Error('model_quantized.onnx does not exist') });
    expect(words.status).toBe('fulfilled');
  });
});

test('In the "bge" mode an emotion counts only above its threshold', async () => {
  // This encoder ignores its inputs and gives 384 ones for whatever text, so the result depends
  // only on the chances below.
  const encoder = onnxFile({
    inputs: ['input_ids', 'token_type_ids', 'attention_mask'].map((name) => value(name, INT64, [1, 'n'])),
    outputs: [value('last_hidden_state', FLOAT, [1, 1, 384])],
    constants: [tensor('state', FLOAT, [1, 1, 384], new Float32Array(384).fill(1))],
    nodes: [node('Identity', ['state'], ['last_hidden_state'])],
  });
  // Joy passes with 0.25 while grief fails with 0.85, so the labels have different thresholds, and
  // the greatest chance needn't count.
  const chances = { joy: 0.25, grief: 0.85, pride: 0.71 };
  // Each output is a pair. The classifier reads the second number, so the chance stands behind a
  // 0.
  const judges = onnxFile({
    inputs: [value('logits', FLOAT, [1, 384])],
    outputs: Object.keys(chances).map((label) => value(label, FLOAT, [1, 2])),
    constants: Object.entries(chances).map(([label, chance]) => tensor(`${label} is`, FLOAT, [1, 2], [0, chance])),
    nodes: Object.keys(chances).map((label) => node('Identity', [`${label} is`], [label])),
  });
  await phone.files.writeBytes(`${DATA}/model_optimized.onnx`, encoder);
  await phone.files.writeBytes(`${DATA}/model_emotion.onnx`, judges);
  const scores = await (await ClassifierService.getInstance(BGE_SENTIMENT)).getSentiment('Anything');
  // 0.25 is exact as a 32-bit float, but 0.71 is rounded and needs `closeTo`. Neutral has no
  // output in this model and gets 0.
  expect(scores).toMatchObject({ joy: 0.25, grief: 0, pride: expect.closeTo(0.71), neutral: 0 });
  // The embedding service has its own shared instance, which `ClassifierService.dispose` doesn't
  // release.
  await (await BgeSmallEnEmbeddingService.getInstance()).dispose();
});

test.each([
  ['Hello there', ClassifierLabel.NONE],
  ['Remind me to call Mum, tomorrow at nine', ClassifierLabel.SCHEDULE_INSTRUCTION],
  ['When is my next appointment?', ClassifierLabel.SCHEDULE_QUERY],
  ['What a lovely day', ClassifierLabel.NONE],
])('the calendar request in "%s" is classified', async (text, label) => {
  // The calendar model is loaded in every mode, so the basic one is enough and needs no file in
  // `DATA`.
  expect(await (await ClassifierService.getInstance(BASIC_SENTIMENT)).classify(text)).toBe(label);
});
