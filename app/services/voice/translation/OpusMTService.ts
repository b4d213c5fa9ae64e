import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH } from '../../../config/folders.ts';
import { AVAILABLE_LANGUAGE_PAIRS } from '../../../models/languagePairs.ts';
import { AVAILABLE_LANGUAGES } from '../../../models/languages.ts';
import type { Translator } from '../../subsystems.ts';
import { tell } from '../../utils/alerts.ts';
import { piecesOf, type Sentence, sentencesOf } from './sentences.ts';

const MODELS = `${APP_DATA_PATH}/translator`;
const WORD = /\p{L}/u;

/** A pair has one direction: "en-de" and "de-en" are different models. */
export interface TranslationPairInfo {
  fromLang: string;
  fromLangName: string;
  toLang: string;
  toLangName: string;
}

type OnResult = (translation: string, source: string) => void;
type OnPart = (translation: string, isComplete: boolean) => void;

interface Queued {
  text: string;
  onResult: OnResult;
  onPart?: OnPart;
  source?: object;
}

/**
 * Translates on this device. It is made for texts that grow at the end: each complete sentence is translated only once.
 */
export class OpusMTService implements Translator {
  /** Number of instances for each model. */
  private static readonly users = new Map<string, number>();

  private committedText = '';
  private committedTranslation = '';
  private translating: Promise<string> | undefined;
  private queued: Queued | undefined;
  /** The object to which the committed text belongs, such as a reply. */
  private source: object | undefined;
  /** The running translation of queued texts. */
  private run: Promise<void> | undefined;
  /** The user has seen the error. */
  private hasShownError = false;
  private isAbandoned = false;

  private constructor(private readonly modelPath: string) {
    OpusMTService.users.set(modelPath, (OpusMTService.users.get(modelPath) ?? 0) + 1);
  }

  static async createInstance(pair: string): Promise<OpusMTService> {
    if (!(await OpusMTService.isModelDownloaded(pair))) {
      throw new Error(`Translator model pair ${pair} not downloaded.`);
    }
    const modelPath = OpusMTService.getModelPath(pair);
    // Loads the model while the user is still typing. Errors are shown when it is used.
    phone.CTranslate2.load_opusmt(modelPath).catch(console.warn);
    return new OpusMTService(modelPath);
  }

  static getModelFromPair(pair: string): TranslationPairInfo {
    const [fromLang = '', toLang = ''] = pair.split('-');
    const nameOf = (code: string) => {
      const language = AVAILABLE_LANGUAGES[code];
      if (!language) throw new Error(`${code} is no language of the translator.`);
      return language.langName;
    };
    return { fromLang, fromLangName: nameOf(fromLang), toLang, toLangName: nameOf(toLang) };
  }

  static deleteModel(pair: string): Promise<void> {
    return phone.files.delete(OpusMTService.getModelPath(pair));
  }

  static getModelPath(pair: string): string {
    return `${MODELS}/${pair}`;
  }

  static isModelDownloaded(pair: string): Promise<boolean> {
    return phone.files.exists(`${OpusMTService.getModelPath(pair)}/model.bin`);
  }

  static async getDownloadedPairs(): Promise<string[]> {
    if (!(await phone.files.exists(MODELS))) return [];
    const names = new Set((await phone.files.list(MODELS)).map(({ name }) => name));
    const pairs = AVAILABLE_LANGUAGE_PAIRS.filter((pair) => names.has(pair));
    const areThere = await Promise.all(pairs.map((pair) => OpusMTService.isModelDownloaded(pair)));
    return pairs.filter((_, index) => areThere[index]);
  }

  /** `onPart` gets each complete sentence once, and the incomplete last one in each call. */
  async translate(text: string, onPart?: OnPart): Promise<string> {
    if (this.translating) throw new Error('translate cannot be called concurrently within the same instance');
    this.translating = this.translateRest(text, onPart);
    try {
      return await this.translating;
    } finally {
      this.translating = undefined;
    }
  }

  translateNext(text: string, onResult: OnResult, onPart?: OnPart, source?: object): Promise<void> {
    this.queued = { text, onResult, onPart, source };
    this.run ??= this.translateQueued();
    return this.run;
  }

  /** Waits until all texts are translated. */
  async dispose(): Promise<void> {
    await Promise.allSettled([this.run, this.translating]);
    const others = (OpusMTService.users.get(this.modelPath) ?? 0) - 1;
    OpusMTService.users.set(this.modelPath, others);
    if (!others) await phone.CTranslate2.release_model(this.modelPath);
  }

  /** Disposes of it without waiting for the translations. */
  abandon(): Promise<void> {
    this.isAbandoned = true;
    return this.dispose();
  }

  private async translateRest(text: string, onPart?: OnPart): Promise<string> {
    if (!text.startsWith(this.committedText)) this.reset();
    const sentences = sentencesOf(text.slice(this.committedText.length));
    const last = sentences.pop();
    for (const sentence of sentences) {
      const translation = await this.ask(sentence.body);
      this.committedText += sentence.text;
      this.committedTranslation = join(this.committedTranslation, sentence, translation);
      onPart?.(translation, true);
    }
    if (!last) return this.committedTranslation;
    const translation = await this.ask(last.body);
    onPart?.(translation, false);
    return join(this.committedTranslation, last, translation).trimEnd();
  }

  private reset(): void {
    this.committedText = '';
    this.committedTranslation = '';
  }

  private async ask(sentence: string): Promise<string> {
    const pieces = piecesOf(sentence);
    const isKept = (index: number) => index % 2 === 1;
    const hasWords = pieces.some((piece, index) => !isKept(index) && WORD.test(piece));
    const whole = hasWords ? await this.askFor(sentence) : sentence;
    if (pieces.every((piece, index) => !isKept(index) || whole.includes(piece))) return whole;
    // The translator has changed code or an address, so only the text around it is translated.
    let result = '';
    for (const [index, piece] of pieces.entries()) {
      const [blank = ''] = /^\s*/.exec(piece) ?? [];
      const end = piece.trim() && (/\s*$/.exec(piece)?.[0] ?? '');
      result += isKept(index) ? piece : blank + (await this.askFor(piece.trim())) + end;
    }
    return result;
  }

  private async askFor(words: string): Promise<string> {
    if (this.isAbandoned) throw new Error('The translation is no longer wanted.');
    // Without words, the translator would invent some.
    return WORD.test(words) ? phone.CTranslate2.translate_opusmt(this.modelPath, words) : words;
  }

  private async translateQueued(): Promise<void> {
    for (let next = this.queued; next; next = this.queued) {
      this.queued = undefined;
      const { text, onResult, onPart, source = this.source } = next;
      if (source !== this.source) this.reset();
      this.source = source;
      try {
        // Awaits empty texts too, because `run` must be set before this method ends.
        const translation = await (text && this.translate(text, onPart));
        this.hasShownError = false;
        if (!this.isAbandoned) onResult(translation, text);
      } catch (error) {
        if (!this.isAbandoned && !this.hasShownError) tell('Error', 'Failed to translate: {{error}}', { error });
        this.hasShownError = true;
      }
    }
    this.run = undefined;
  }
}

/** Adds a space if the original language has none between sentences. */
function join(text: string, { before, after }: Sentence, translation: string): string {
  const needsSpace = /[.!?]$/.test(text) && !before && /^[\p{L}\p{N}]/u.test(translation);
  return text + (needsSpace ? ' ' : before) + translation + after;
}
