interface Question {
  name: string;
  question: unknown;
}

interface Waiting extends Question {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

// biome-ignore lint/suspicious/noExplicitAny: each operation has a question of its own type
type AnyOperations = Record<string, (question: any) => unknown>;

/**
 * Work that would hold up the page, done in a worker beside it. Without a page, as in tests, it is done right here. The
 * worker starts with the first question and stays.
 */
export class SideWorker<Operations extends AnyOperations> {
  /** Oldest first: answers come in the order asked. */
  private waiting: Waiting[] = [];
  private worker: Worker | undefined;
  /** Loading the worker's code is no part of the first answer's time. */
  private isReady = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly start: () => Worker,
    private readonly load: () => Promise<Operations>,
    /** An answer that takes longer fails, and the others go on without it. */
    private readonly longestMs = Number.POSITIVE_INFINITY,
  ) {}

  async ask<Name extends keyof Operations & string>(
    name: Name,
    question: Parameters<Operations[Name]>[0],
  ): Promise<Awaited<ReturnType<Operations[Name]>>> {
    type Result = Awaited<ReturnType<Operations[Name]>>;
    if (typeof Worker === 'undefined') return (await (await this.load())[name]?.(question)) as Result;
    const worker = this.worker ?? this.begin();
    return new Promise<Result>((resolve, reject) => {
      this.waiting.push({ name, question, resolve: resolve as Waiting['resolve'], reject });
      worker.postMessage({ name, question });
      if (this.waiting.length === 1) this.watch();
    });
  }

  private begin(): Worker {
    const worker = this.start();
    this.worker = worker;
    worker.onmessage = ({ data }: MessageEvent<Answer>) => {
      if ('ready' in data) this.isReady = true;
      else if ('error' in data) this.waiting.shift()?.reject(new Error(data.error));
      else this.waiting.shift()?.resolve(data.answer);
      this.watch();
    };
    worker.onerror = ({ message }) => {
      this.end();
      for (const { reject } of this.waiting.splice(0)) reject(new Error(message || 'The worker could not start.'));
    };
    return worker;
  }

  private watch(): void {
    clearTimeout(this.timer);
    if (!this.isReady || !this.waiting.length || !Number.isFinite(this.longestMs)) return;
    // A busy page hears of an answer late: what has come by now is read first.
    this.timer = setTimeout(() => {
      this.timer = setTimeout(() => this.passOver(), 0);
    }, this.longestMs);
  }

  /** A computation can't be stopped, only its worker. */
  private passOver(): void {
    this.end();
    this.waiting.shift()?.reject(new Error('It took too long.'));
    if (!this.waiting.length) return;
    const worker = this.begin();
    for (const { name, question } of this.waiting) worker.postMessage({ name, question });
  }

  private end(): void {
    clearTimeout(this.timer);
    this.worker?.terminate();
    this.worker = undefined;
    this.isReady = false;
  }
}

type Answer = { answer: unknown } | { error: string } | { ready: true };

/** The worker's side. */
export function answerQuestions(operations: AnyOperations): void {
  let last = Promise.resolve();
  addEventListener('message', ({ data: { name, question } }: MessageEvent<Question>) => {
    last = last.then(async () => {
      try {
        postMessage({ answer: await operations[name]?.(question) });
      } catch (error) {
        postMessage({ error: error instanceof Error ? error.message : String(error) });
      }
    });
  });
  postMessage({ ready: true });
}
