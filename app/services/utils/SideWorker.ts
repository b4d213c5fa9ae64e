import { inTurn } from '../../../phone/ports/inTurn.ts';
import {
  type Answer,
  answerCall,
  type Call,
  type Operations,
  PendingCalls,
} from '../../../phone/ports/PendingCalls.ts';

/**
 * Work that would hold up the page, done in a worker beside it. Without a page, as in tests, it is done right here. The
 * worker starts with the first question and stays.
 */
export class SideWorker<Served extends Operations> {
  private readonly pending = new PendingCalls();
  /** Without an answer yet, oldest first: a worker that takes another's place gets them again. */
  private readonly questions = new Map<number, Call>();
  private worker: Worker | undefined;
  /** Loading the worker's code is no part of the first answer's time. */
  private isReady = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly start: () => Worker,
    private readonly load: () => Promise<Served>,
    /** An answer that takes longer fails, and the others go on without it. */
    private readonly longestMs = Number.POSITIVE_INFINITY,
  ) {}

  async ask<Name extends keyof Served & string>(
    name: Name,
    question: Parameters<Served[Name]>[0],
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    type Result = Awaited<ReturnType<Served[Name]>>;
    if (typeof Worker === 'undefined') return (await (await this.load())[name]?.(question)) as Result;
    return this.pending.add<Result>((id) => {
      const call = { id, operation: name, args: [question] };
      const worker = this.worker ?? this.begin();
      worker.postMessage(call);
      this.questions.set(id, call);
      if (this.questions.size === 1) this.watch();
    });
  }

  private begin(): Worker {
    const worker = this.start();
    this.worker = worker;
    worker.onmessage = ({ data }: MessageEvent<Answer | 'ready'>) => {
      if (data === 'ready') this.isReady = true;
      else this.settle(data);
      this.watch();
    };
    worker.onerror = ({ message }) => {
      this.end();
      this.questions.clear();
      this.pending.failAll(new Error(message || 'The worker could not start.'));
    };
    return worker;
  }

  private settle(answer: Answer): void {
    this.questions.delete(answer.id);
    this.pending.settle(answer);
  }

  private watch(): void {
    clearTimeout(this.timer);
    if (!this.isReady || !this.questions.size || !Number.isFinite(this.longestMs)) return;
    // A busy page hears of an answer late: what has come by now is read first.
    this.timer = setTimeout(() => {
      this.timer = setTimeout(() => this.passOver(), 0);
    }, this.longestMs);
  }

  /** A computation can't be stopped, only its worker. */
  private passOver(): void {
    this.end();
    const [oldest = 0] = this.questions.keys();
    this.settle({ id: oldest, error: 'It took too long.' });
    if (!this.questions.size) return;
    const worker = this.begin();
    for (const call of this.questions.values()) worker.postMessage(call);
  }

  private end(): void {
    clearTimeout(this.timer);
    this.worker?.terminate();
    this.worker = undefined;
    this.isReady = false;
  }
}

/** The worker's side. */
export function answerQuestions(operations: Operations): void {
  addEventListener('message', ({ data }: MessageEvent<Call>) => {
    // One after the other: each has a time limit of its own.
    inTurn(operations, async () => postMessage(await answerCall(operations, data)));
  });
  postMessage('ready');
}
