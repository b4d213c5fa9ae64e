interface Waiting {
  resolve(answer: unknown): void;
  reject(error: Error): void;
}

/**
 * Work that would hold up the page, done in a worker beside it. Without a page, as in tests, it is done right here. The
 * worker starts with the first question and stays.
 */
export class SideWorker<Operations extends Record<string, (text: string) => unknown>> {
  /** Oldest first: answers come in the order asked. */
  private waiting: Waiting[] = [];
  private worker: Worker | undefined;

  constructor(
    private readonly start: () => Worker,
    private readonly load: () => Promise<Operations>,
  ) {}

  async ask<Name extends keyof Operations & string>(name: Name, text: string): Promise<ReturnType<Operations[Name]>> {
    if (typeof Worker === 'undefined') return (await this.load())[name]?.(text) as ReturnType<Operations[Name]>;
    const worker = this.worker ?? this.begin();
    return new Promise((resolve, reject) => {
      this.waiting.push({ resolve: resolve as Waiting['resolve'], reject });
      worker.postMessage({ name, text });
    });
  }

  private begin(): Worker {
    const worker = this.start();
    worker.onmessage = ({ data }: MessageEvent<Answer>) => {
      const asked = this.waiting.shift();
      if ('error' in data) asked?.reject(new Error(data.error));
      else asked?.resolve(data.answer);
    };
    worker.onerror = ({ message }) => {
      this.worker = undefined;
      for (const { reject } of this.waiting.splice(0)) reject(new Error(message || 'The worker could not start.'));
    };
    this.worker = worker;
    return worker;
  }
}

type Answer = { answer: unknown } | { error: string };

/** The worker's side. */
export function answerQuestions(operations: Record<string, (text: string) => unknown>): void {
  addEventListener('message', ({ data: { name, text } }: MessageEvent<{ name: string; text: string }>) => {
    try {
      postMessage({ answer: operations[name]?.(text) });
    } catch (error) {
      postMessage({ error: error instanceof Error ? error.message : String(error) });
    }
  });
}
