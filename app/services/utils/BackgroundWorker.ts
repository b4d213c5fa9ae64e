import { inTurn } from '../../../phone/ports/inTurn.ts';
import {
  type Answer,
  answerCall,
  type Call,
  type Operations,
  PendingCalls,
} from '../../../phone/ports/PendingCalls.ts';

/**
 * Runs operations in a web worker, so that they don't block the page. Where there are no workers, as in tests, they run
 * directly. The worker starts with the first call.
 */
export class BackgroundWorker<Served extends Operations> {
  private readonly pending = new PendingCalls();
  /** Calls without an answer yet, oldest first. After a restart the worker gets them again. */
  private readonly calls = new Map<number, Call>();
  private worker: Worker | undefined;
  /** The worker's code is loaded. The time limit doesn't include loading. */
  private isReady = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly start: () => Worker,
    private readonly load: () => Promise<Served>,
    /** A call that takes longer fails, and the other calls continue. */
    private readonly timeoutMs = Number.POSITIVE_INFINITY,
  ) {}

  async call<Name extends keyof Served & string>(
    name: Name,
    argument: Parameters<Served[Name]>[0],
  ): Promise<Awaited<ReturnType<Served[Name]>>> {
    type Result = Awaited<ReturnType<Served[Name]>>;
    if (typeof Worker === 'undefined') return (await (await this.load())[name]?.(argument)) as Result;
    return this.pending.add<Result>((id) => {
      const call = { id, operation: name, args: [argument] };
      const worker = this.worker ?? this.startWorker();
      worker.postMessage(call);
      this.calls.set(id, call);
      if (this.calls.size === 1) this.restartTimer();
    });
  }

  private startWorker(): Worker {
    const worker = this.start();
    this.worker = worker;
    worker.onmessage = ({ data }: MessageEvent<Answer | 'ready'>) => {
      if (data === 'ready') this.isReady = true;
      else this.settle(data);
      this.restartTimer();
    };
    worker.onerror = ({ message }) => {
      this.stopWorker();
      this.calls.clear();
      this.pending.failAll(new Error(message || 'The worker could not start.'));
    };
    return worker;
  }

  private settle(answer: Answer): void {
    this.calls.delete(answer.id);
    this.pending.settle(answer);
  }

  private restartTimer(): void {
    clearTimeout(this.timer);
    if (!this.isReady || !this.calls.size || !Number.isFinite(this.timeoutMs)) return;
    // If the page was busy, the answer may have arrived already: it is read before this second timer fires.
    this.timer = setTimeout(() => {
      this.timer = setTimeout(() => this.failOldest(), 0);
    }, this.timeoutMs);
  }

  /** A running operation can only be stopped with its worker, so the others start again in a new one. */
  private failOldest(): void {
    this.stopWorker();
    const [oldest = 0] = this.calls.keys();
    this.settle({ id: oldest, error: 'It took too long.' });
    if (!this.calls.size) return;
    const worker = this.startWorker();
    for (const call of this.calls.values()) worker.postMessage(call);
  }

  private stopWorker(): void {
    clearTimeout(this.timer);
    this.worker?.terminate();
    this.worker = undefined;
    this.isReady = false;
  }
}

/** Call this in the worker's file. */
export function serveWorkerCalls(operations: Operations): void {
  addEventListener('message', ({ data }: MessageEvent<Call>) => {
    // One after the other, because each call has its own time limit.
    inTurn(operations, async () => postMessage(await answerCall(operations, data)));
  });
  postMessage('ready');
}
