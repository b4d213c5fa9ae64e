import {
  type LlamaContext,
  type LlamaContextOptions,
  type LlamaContextSequence,
  LlamaGrammarEvaluationState,
  type LlamaModel,
  type Token,
} from 'node-llama-cpp';
import { mayEnd } from './mayEnd.ts';
import { type SamplerValues, type Sampling, samplingOf } from './sampling.ts';
import { type StoredState, storeState } from './stateFile.ts';
import { KEPT_SHARE, type Stretch, Transcript } from './Transcript.ts';
import { threadsFor } from './threads.ts';
import { Speller } from './Words.ts';

export interface ContextOptions {
  /** A model has no use for more than it has learned, and the memory may not be there. */
  contextSize: number;
  /** How many times longer than learned the context may be. */
  stretch?: number;
  /** 0 lets us choose. */
  threads: number;
  batchSize: number;
  flashAttention: boolean;
  kvCacheType: string;
}

export interface ReplyOptions {
  sampler: SamplerValues;
  stopString: string;
  grammar: string;
  /** In tokens; limits only above 0. */
  limit: number;
  signal: AbortSignal;
  onPiece(text: string): void;
  onProgress(fraction: number): void;
}

export interface Reply {
  text: string;
  /** Tokens that had to be read before it. */
  read: number;
  readingMs: number;
  written: number;
  writingMs: number;
  /** It ended where its grammar wants more. */
  isCut?: boolean;
}

/** The compute library wants the last place of a context free. */
const RESERVED = 2;
const DEFAULT_BATCH = 32;

/** What a model has read, and what it writes after that. Only what it doesn't know yet is computed. */
export class Conversation {
  transcript = new Transcript();
  /** Whether it holds more than a state that was loaded. */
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
      // Quantised caches need it.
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

  /** Reads what the transcript holds and the model doesn't know yet; gives how many tokens that were. */
  async read(signal: AbortSignal, onProgress: (fraction: number) => void): Promise<number> {
    return this.takeIn(0, signal, onProgress);
  }

  async write(options: ReplyOptions): Promise<Reply> {
    const { signal } = options;
    const reply: Reply = { text: '', read: 0, readingMs: 0, written: 0, writingMs: 0 };
    const grammar = await this.grammarState(options.grammar);
    const sampling = samplingOf(this.model, options.sampler, () => this.transcript.tokens, grammar);
    const speller = new Speller(this.model);
    const began = performance.now();
    let first = 0;
    for (let isOver = false; !isOver && !signal.aborted; ) {
      await this.makeRoom();
      // What is left belongs to one step, together with the first new token.
      const { needsCheckpoints } = this.sequence;
      reply.read += await this.takeIn(needsCheckpoints ? 1 : this.context.batchSize, signal, options.onProgress);
      if (signal.aborted) break;
      reply.read += this.transcript.length - this.sequence.nextTokenIndex;
      isOver = await this.continueReply(sampling, (token) => {
        first ||= performance.now();
        return this.add(token, speller, reply, options);
      });
    }
    const ended = performance.now();
    reply.readingMs = (first || ended) - began;
    reply.writingMs = first ? ended - first : 0;
    reply.isCut = grammar && !mayEnd(this.model, grammar);
    return reply;
  }

  /** Makes the context hold this state. False when it can't be read, and then the context is empty. */
  async load(state: StoredState): Promise<boolean> {
    try {
      await this.sequence.loadStateFromFile(state.file, { acceptRisk: true });
      return true;
    } catch {
      await this.sequence.clearHistory();
      return false;
    }
  }

  async save(file: string, fingerprint: string, workFolder: string): Promise<void> {
    if (this.sequence.nextTokenIndex > 0) await storeState(this.sequence, file, fingerprint, workFolder);
  }

  /**
   * Whether the context can forget a stretch in its middle and move up what follows.
   * Models that read their past into a summary can't, nor those with positions of several dimensions.
   */
  get canForget(): boolean {
    const { isRecurrent, isHybrid } = this.model.fileInsights;
    const { metadata, architectureMetadata } = this.model.fileInfo;
    const rope = (architectureMetadata as { rope?: { dimension_sections?: unknown } }).rope;
    return !isRecurrent && !isHybrid && !rope?.dimension_sections && metadata.general.architecture !== 'deepseek2';
  }

  async forget(stretch: Stretch): Promise<void> {
    if (stretch.end > stretch.start && this.canForget) await this.sequence.eraseContextTokenRanges([stretch]);
  }

  /** Cuts the oldest turns when the context is full; the rest isn't read again. */
  async makeRoom(): Promise<void> {
    if (this.transcript.length < this.room) return;
    // What follows the cut turns moves up only when the context holds exactly these turns.
    await this.sequence.adaptStateToTokens(this.transcript.tokens, false);
    await this.forget(this.transcript.cutTo(Math.floor(this.room * KEPT_SHARE)));
    if (this.transcript.length >= this.room) {
      throw new Error(
        'The descriptions of you and the character fill the whole context. Choose a larger context size.',
      );
    }
  }

  async close(): Promise<void> {
    await this.context.dispose();
  }

  /** Leaves out up to `rest` tokens at the end, but at least the last one when there is a rest. */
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
    // Lets models that can't go back one token begin a reply again without reading everything.
    if (this.sequence.needsCheckpoints && !signal.aborted) await this.sequence.takeCheckpoint();
    return this.sequence.nextTokenIndex - start;
  }

  /** Writes until `take` says that the reply is over; false when the context is full before that. */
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

  private add(token: Token, speller: Speller, reply: Reply, options: ReplyOptions): boolean {
    const { stopString, grammar, limit, signal } = options;
    if (this.model.isEogToken(token)) return true;
    this.transcript.add([token]);
    reply.written++;
    const piece = speller.add(token);
    // Under a grammar the reply ends where the grammar does: cut at a stop string, it would break it.
    const isStopString = !grammar && piece !== '' && piece === stopString;
    if (piece && !isStopString) {
      reply.text += piece;
      options.onPiece(piece);
    }
    const isStopped = isStopString || (!grammar && endsWithStop(reply.text, piece, stopString));
    return isStopped || (limit > 0 && reply.written >= limit) || signal.aborted;
  }

  private async grammarState(text: string): Promise<LlamaGrammarEvaluationState | undefined> {
    if (!text) return undefined;
    const grammar = await this.model.llama.createGrammar({ grammar: text });
    return new LlamaGrammarEvaluationState({ model: this.model, grammar });
  }
}

/** Whether a text that grew by this piece now holds the stop string. */
function endsWithStop(text: string, piece: string, stopString: string): boolean {
  return stopString !== '' && text.slice(-(piece.length + stopString.length - 1)).includes(stopString);
}
