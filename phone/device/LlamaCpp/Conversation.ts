import {
  type LlamaContext,
  type LlamaContextOptions,
  type LlamaContextSequence,
  LlamaGrammarEvaluationState,
  type LlamaModel,
  type Token,
} from 'node-llama-cpp';
import { grammarMayEnd } from './grammarMayEnd.ts';
import { Detokenizer } from './ModelTokenizer.ts';
import { type SamplerValues, type Sampling, samplingOf } from './sampling.ts';
import { markAsUsed, type StoredState, storeState } from './stateFile.ts';
import { type TokenRange, Transcript } from './Transcript.ts';
import { threadsFor } from './threads.ts';

export interface ContextOptions {
  /** Larger than what the model was trained for is useless, and may not fit into memory. */
  contextSize: number;
  /** How many times longer than trained the context may be. */
  stretch?: number;
  /** 0 chooses automatically. */
  threads: number;
  batchSize: number;
  flashAttention: boolean;
  kvCacheType: string;
}

export interface ReplyOptions {
  sampler: SamplerValues;
  stopString: string;
  grammar: string;
  /** In tokens. 0 or less means no limit. */
  limit: number;
  signal: AbortSignal;
  onPiece(text: string): void;
  onProgress(fraction: number): void;
}

export interface Reply {
  text: string;
  /** Tokens that were read before the reply. */
  read: number;
  readingMs: number;
  written: number;
  writingMs: number;
  /** The reply ended although its grammar requires more. */
  isCut?: boolean;
}

/** The compute library wants the last place of a context free. */
const RESERVED = 2;
/** Larger batches are hardly faster, and a stop takes effect only after a batch. */
const DEFAULT_BATCH = 128;

/** A context of a model with its transcript. Only tokens that aren't in the context yet are evaluated. */
export class Conversation {
  transcript = new Transcript();
  /** Whether it differs from the stored state. */
  hasChanged = false;

  private constructor(
    private readonly model: LlamaModel,
    private readonly context: LlamaContext,
    private readonly sequence: LlamaContextSequence,
  ) {}

  static async open(model: LlamaModel, options: ContextOptions): Promise<Conversation> {
    const type = options.kvCacheType.toUpperCase() as LlamaContextOptions['experimentalKvCacheKeyType'];
    const isQuantised = !/^b?f\d+$/i.test(options.kvCacheType);
    const context = await model.createContext({
      contextSize: Math.min(options.contextSize, model.trainContextSize * (options.stretch ?? 1)),
      threads: threadsFor(model.size, options.threads),
      batchSize: options.batchSize > 0 ? options.batchSize : DEFAULT_BATCH,
      // Required by quantised caches.
      flashAttention: options.flashAttention || isQuantised,
      experimentalKvCacheKeyType: type,
      experimentalKvCacheValueType: type,
      swaFullCache: true,
      failedCreationRemedy: false,
    });
    return new Conversation(model, context, context.getSequence());
  }

  /** The most tokens that the transcript can hold. */
  get room(): number {
    return this.context.contextSize - RESERVED;
  }

  /** In percent. */
  get usage(): number {
    return (this.sequence.nextTokenIndex / this.context.contextSize) * 100;
  }

  /** Evaluates the new tokens of the transcript. Returns their number. */
  async read(signal: AbortSignal, onProgress: (fraction: number) => void): Promise<number> {
    return this.takeIn(0, signal, onProgress);
  }

  async write(options: ReplyOptions): Promise<Reply> {
    const { signal } = options;
    const reply: Reply = { text: '', read: 0, readingMs: 0, written: 0, writingMs: 0 };
    const grammar = await this.grammarState(options.grammar);
    const applied = grammar ? options : { ...options, grammar: '' };
    const sampling = samplingOf(this.model, options.sampler, () => this.transcript.tokens, grammar);
    const detokenizer = new Detokenizer(this.model);
    const began = performance.now();
    let first = 0;
    for (let isOver = false; !isOver && !signal.aborted; ) {
      await this.makeRoom();
      // The remaining tokens are evaluated together with the first new one.
      const { needsCheckpoints } = this.sequence;
      reply.read += await this.takeIn(needsCheckpoints ? 1 : this.context.batchSize, signal, options.onProgress);
      if (signal.aborted) break;
      reply.read += this.transcript.length - this.sequence.nextTokenIndex;
      isOver = await this.continueReply(sampling, (token) => {
        first ||= performance.now();
        return this.add(token, detokenizer, reply, applied);
      });
    }
    const ended = performance.now();
    reply.readingMs = (first || ended) - began;
    reply.writingMs = first ? ended - first : 0;
    reply.isCut = grammar && !grammarMayEnd(this.model, grammar);
    return reply;
  }

  /** Loads a stored state. Returns false if it can't be read; the context is then empty. */
  async load(state: StoredState): Promise<boolean> {
    try {
      await this.sequence.loadStateFromFile(state.file, { acceptRisk: true });
      await markAsUsed(state.file);
      return true;
    } catch {
      await this.sequence.clearHistory();
      return false;
    }
  }

  async save(file: string, fingerprint: string, workFolder: string, mustExist: boolean): Promise<void> {
    // A reply that was replaced may still be in the context.
    await this.sequence.adaptStateToTokens(this.transcript.tokens, false);
    if (this.sequence.nextTokenIndex > 0) await storeState(this.sequence, file, fingerprint, workFolder, mustExist);
  }

  /**
   * Whether tokens can be removed from the middle of the context. Recurrent models and those with multi-dimensional
   * positions don't support it.
   */
  get canForget(): boolean {
    const { isRecurrent, isHybrid } = this.model.fileInsights;
    const { metadata, architectureMetadata } = this.model.fileInfo;
    const rope = (architectureMetadata as { rope?: { dimension_sections?: unknown } }).rope;
    return !isRecurrent && !isHybrid && !rope?.dimension_sections && metadata.general.architecture !== 'deepseek2';
  }

  async forget(range: TokenRange): Promise<void> {
    if (range.end > range.start && this.canForget) await this.sequence.eraseContextTokenRanges([range]);
  }

  /** Removes the oldest text when the context is full, without evaluating the rest again. */
  async makeRoom(): Promise<void> {
    if (this.transcript.length < this.room) return;
    // Only works when the context holds exactly the transcript.
    await this.sequence.adaptStateToTokens(this.transcript.tokens, false);
    for (const range of this.transcript.makeRoom(this.room)) await this.forget(range);
    if (this.transcript.length >= this.room) {
      throw new Error(
        'The descriptions of you and the character fill the whole context. Choose a larger context size.',
      );
    }
  }

  async close(): Promise<void> {
    await this.context.dispose();
  }

  /** Evaluates all but the last `rest` tokens. */
  private async takeIn(rest: number, signal: AbortSignal, onProgress: (fraction: number) => void): Promise<number> {
    const { tokens } = this.transcript;
    await this.sequence.adaptStateToTokens(rest ? tokens.slice(0, -1) : tokens, false);
    const start = this.sequence.nextTokenIndex;
    const step = this.context.batchSize;
    const end = tokens.length - rest;
    for (let at = start; at < end && !signal.aborted; at += step) {
      this.hasChanged = true;
      await this.sequence.evaluateWithoutGeneratingNewTokens(tokens.slice(at, Math.min(at + step, end)));
      if (end - start > step) onProgress(Math.min(1, (at + step - start) / (end - start)));
    }
    // For models that can't remove single tokens: a reply can be repeated from here.
    if (this.sequence.needsCheckpoints && !signal.aborted) await this.sequence.takeCheckpoint();
    return this.sequence.nextTokenIndex - start;
  }

  /** Generates until `take` returns true. Returns false when the context is full before that. */
  private async continueReply({ options, choose }: Sampling, take: (token: Token) => boolean): Promise<boolean> {
    this.hasChanged = true;
    const last = this.transcript.tokens.slice(this.sequence.nextTokenIndex);
    const metadata = { probabilities: choose !== undefined } as { probabilities: true };
    const stream = this.sequence.evaluateWithMetadata(last, metadata, options);
    try {
      let next = await stream.next();
      while (!next.done) {
        const token = choose ? choose(next.value.probabilities) : next.value.token;
        if (take(token)) return true;
        if (this.transcript.length >= this.room) return false;
        next = await stream.next(token);
      }
      return true;
    } finally {
      await stream.return();
    }
  }

  private add(token: Token, detokenizer: Detokenizer, reply: Reply, options: ReplyOptions): boolean {
    const { stopString, grammar, limit, signal } = options;
    if (this.model.isEogToken(token)) return true;
    this.transcript.add([token]);
    reply.written++;
    const piece = detokenizer.add(token);
    // With a grammar, the stop string is ignored: a text that is cut there wouldn't match the grammar.
    const isStopString = !grammar && piece !== '' && piece === stopString;
    if (piece && !isStopString) {
      reply.text += piece;
      options.onPiece(piece);
    }
    const isStopped = isStopString || (!grammar && endsWithStop(reply.text, piece, stopString));
    return isStopped || (limit > 0 && reply.written >= limit) || signal.aborted;
  }

  /** Undefined for an invalid grammar: the reply is then written without it. */
  private async grammarState(text: string): Promise<LlamaGrammarEvaluationState | undefined> {
    if (!text) return undefined;
    try {
      const grammar = await this.model.llama.createGrammar({ grammar: text });
      return new LlamaGrammarEvaluationState({ model: this.model, grammar });
    } catch (error) {
      console.warn('A reply is written without its grammar:', error);
      return undefined;
    }
  }
}

/** Whether a text that grew by this piece now holds the stop string. */
function endsWithStop(text: string, piece: string, stopString: string): boolean {
  return stopString !== '' && text.slice(-(piece.length + stopString.length - 1)).includes(stopString);
}
