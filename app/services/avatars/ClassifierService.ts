/*
 * Scores the emotions of a text and recognises calendar requests, with models that are loaded on
 * demand. `getInstance` prepares the shared service and sets its mode, which decides whether
 * `getSentiment` asks for a polarity, runs a model on the text's tokens, or runs one on its
 * embedding. These ways may return only some labels, and `getSentiment` fills in the others.
 * `classify` has a model of its own and doesn't depend on the mode. Loaded models stay in the
 * fields when the mode changes, until `dispose` drops the service.
 */
import { inTurn } from '../../../phone/ports/inTurn.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../config/folders.ts';
import {
  BGE_SENTIMENT_THRESHOLDS,
  type ClassifierLabel,
  ClassifierType,
  SENTIMENT_LABELS,
  type SentimentLabel,
  type SentimentScores,
} from '../../models/sentiments.ts';
import { softmax } from '../utils/numbers.ts';
import { OnnxModel, tokenRow } from '../utils/OnnxModel.ts';
import { askPolarity } from './askPolarity.ts';
import { BgeSmallEnEmbeddingService } from './BgeSmallEnEmbeddingService.ts';

/** Data of the "Sentiment Detection" mini-app. */
const DATA = `${APP_DATA_PATH}/characterexpressions`;
/** Limit of the model. */
const MAX_TOKENS = 512;

type SentimentMode = 'basic' | 'bge' | 'roberta';

/** Finds the emotions of a text. The app has one instance, in the mode of the last request. */
export class ClassifierService {
  private static instance: ClassifierService | null = null;

  /**
   * Belongs to the shared service, so a request for another mode also changes the results for
   * callers that already hold it.
   */
  private sentimentMode: SentimentMode = 'basic';
  private bgeSmallEnEmbeddingService: BgeSmallEnEmbeddingService | null = null;
  private bgeEmotionOnnxSession: OnnxModel | null = null;
  private robertaEmotionOnnxSession: OnnxModel | null = null;
  private schedulerOnnxSession: OnnxModel | null = null;

  /** Calls run one after another, so that each model is loaded once. */
  static getInstance(type: ClassifierType): Promise<ClassifierService> {
    // Without the queue two calls could both find a field empty and open the same model twice,
    // because the field is filled only after an `await`.
    return inTurn(ClassifierService, () => ClassifierService.prepare(type));
  }

  /** Releases all models. The next `getInstance` loads them again. */
  static async dispose(): Promise<void> {
    const { instance } = ClassifierService;
    // Cleared before the release, so that a later call doesn't pick up a service whose models are
    // going away.
    ClassifierService.instance = null;
    await instance?.release();
  }

  private static async prepare(type: ClassifierType): Promise<ClassifierService> {
    const service = ClassifierService.instance ?? new ClassifierService();
    await service.initSchedulerOnnxSession();
    await service.loadMode(type);
    // Stored only when everything is loaded. If the first preparation fails, the next call starts
    // with a new service.
    ClassifierService.instance = service;
    return service;
  }

  async initSchedulerOnnxSession(): Promise<void> {
    // This model comes with the app as an asset, while the emotion models are opened from `DATA`.
    this.schedulerOnnxSession ??= await OnnxModel.open(await phone.files.readAsset('models/tfidf.onnx'));
  }

  async getSentiment(text: string): Promise<SentimentScores> {
    const found = await this.findSentiments(text);
    // From { joy: 1 } this makes a full record, with joy 1 and 0 for the other labels.
    return Object.fromEntries(SENTIMENT_LABELS.map((label) => [label, found[label] ?? 0])) as SentimentScores;
  }

  /** Finds out whether a text asks for something in the calendar. */
  async classify(text: string): Promise<ClassifierLabel> {
    // The model takes the text itself and not token ids: one lower-cased string in a 1 by 1
    // tensor.
    const input = { type: 'string', dims: [1, 1], data: [text.toLocaleLowerCase()] } as const;
    const result = await this.schedulerOnnxSession?.run({ input });
    // The model's number is used directly as a `ClassifierLabel`, so the values of that enum have
    // to match the model. A result without a label would give NaN.
    return Number(result?.label?.data[0]);
  }

  private async loadMode(type: ClassifierType): Promise<void> {
    switch (type) {
      case ClassifierType.ROBERTA_SENTIMENT:
        // The mode is set before the model opens. If opening fails, a service that is already in
        // use stays in this mode and answers neutral.
        this.sentimentMode = 'roberta';
        this.robertaEmotionOnnxSession ??= await OnnxModel.open(`${DATA}/model_quantized.onnx`, {
          executionProviders: ['cpu'],
        });
        break;
      case ClassifierType.BGE_SENTIMENT:
        this.sentimentMode = 'bge';
        this.bgeSmallEnEmbeddingService ??= await BgeSmallEnEmbeddingService.getInstance();
        this.bgeEmotionOnnxSession ??= await OnnxModel.open(`${DATA}/model_emotion.onnx`);
        await BgeSmallEnEmbeddingService.primeCaches();
        break;
      case ClassifierType.BASIC_SENTIMENT:
        this.sentimentMode = 'basic';
        break;
    }
  }

  /** Neutral if the model of the mode isn't loaded. */
  private async findSentiments(text: string): Promise<Partial<SentimentScores>> {
    const { sentimentMode, robertaEmotionOnnxSession, bgeEmotionOnnxSession } = this;
    if (sentimentMode === 'roberta' && robertaEmotionOnnxSession) return classifyText(robertaEmotionOnnxSession, text);
    if (sentimentMode === 'bge' && this.bgeSmallEnEmbeddingService && bgeEmotionOnnxSession) {
      return classifyEmbedding(bgeEmotionOnnxSession, await this.bgeSmallEnEmbeddingService.getEmbeddingsBge(text));
    }
    // Only the sign of the polarity matters: 2 and 0.5 both give { joy: 1 }, and -2 gives {
    // sadness: 1 }.
    const polarity = sentimentMode === 'basic' ? await askPolarity(text) : 0;
    if (polarity === 0) return { neutral: 1 };
    return polarity > 0 ? { joy: 1 } : { sadness: 1 };
  }

  private async release(): Promise<void> {
    const models = [this.schedulerOnnxSession, this.robertaEmotionOnnxSession, this.bgeEmotionOnnxSession];
    // Models of modes that were never requested are null and are skipped.
    await Promise.all(models.map((model) => model?.release()));
  }
}

/** One probability for each emotion; their sum is 1. */
async function classifyText(model: OnnxModel, text: string): Promise<Partial<SentimentScores>> {
  // A longer text loses its beginning: of 600 ids the first 88 are dropped and the last 512
  // remain.
  const ids = (await phone.Tokenizers.tokenizeRoberta(`${DATA}/tokenizer.json`, text)).slice(-MAX_TOKENS);
  const { logits } = await model.run({ input_ids: tokenRow(ids), attention_mask: tokenRow(ids.map(() => 1)) });
  const probabilities = softmax(Array.from((logits?.data ?? []) as ArrayLike<number>));
  // Only the position links a probability to its emotion, so `SENTIMENT_LABELS` has to keep the
  // order of the model's outputs.
  return Object.fromEntries(SENTIMENT_LABELS.map((label, index) => [label, probabilities[index]]));
}

/** The model has an output for each emotion. Only those above their threshold count. */
async function classifyEmbedding(model: OnnxModel, embedding: number[]): Promise<Partial<SentimentScores>> {
  // The embedding is passed as a single row, under the input name `logits`.
  const results = await model.run({ logits: { type: 'float32', dims: [1, embedding.length], data: embedding } });
  const found = Object.entries(BGE_SENTIMENT_THRESHOLDS).flatMap(([label, threshold]) => {
    // The second number of an output is the probability; a missing output counts as 0. The
    // threshold is rounded to 32 bits as well: 0.1 from the model reads as 0.10000000149, which
    // would otherwise be above a threshold of 0.1.
    const probability = Number(results[label]?.data[1] ?? 0);
    // The model's numbers are 32-bit floats.
    return probability > Math.fround(threshold) ? [[label as SentimentLabel, probability]] : [];
  });
  // If no label passes, this is empty, and `getSentiment` gives 0 for all labels, neutral
  // included.
  return Object.fromEntries(found);
}
