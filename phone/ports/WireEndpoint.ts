import { AsyncQueue } from './AsyncQueue.ts';
import { type Message, pack, type RemoteValues, unpack } from './wire.ts';

/**
 * One end of the connection. It keeps the functions, signals and streams that the other side uses, and creates proxies for
 * those of the other side.
 */
export class WireEndpoint implements RemoteValues {
  private next = 0;
  private readonly functions = new Map<number, (...args: unknown[]) => unknown>();
  private readonly signals = new Map<number, AbortController>();
  private readonly streams = new Map<number, AsyncQueue<unknown>>();
  private kept: number[] | undefined;

  constructor(
    private readonly transmit: (data: string | Uint8Array<ArrayBuffer>) => void,
    /** Resolves when the connection can take more data. Streams wait for it. */
    private readonly drained: () => Promise<void> = async () => {},
  ) {}

  /** Sends a message. Call the returned function when its callbacks are no longer needed. */
  send(message: Message): () => void {
    const kept: number[] = [];
    this.kept = kept;
    this.transmit(pack(message, this));
    this.kept = undefined;
    return () => this.letGo(kept);
  }

  /** Handles messages about functions, signals and streams. Returns all others. */
  receive(data: string | ArrayBuffer): Message | undefined {
    const message = unpack(data, this);
    switch (message.kind) {
      case 'invoke':
        this.functions.get(message.function)?.(...message.args);
        return undefined;
      case 'abort':
        this.signals.get(message.signal)?.abort();
        return undefined;
      case 'piece':
        this.streams.get(message.stream)?.push(message.value);
        return undefined;
      case 'end':
        this.streams.get(message.stream)?.finish(message.message);
        this.streams.delete(message.stream);
        return undefined;
      default:
        return message;
    }
  }

  /** The connection is lost: streams from the other side fail, and its signals are aborted. */
  close(message: string): void {
    for (const stream of this.streams.values()) stream.finish(message);
    for (const controller of this.signals.values()) controller.abort();
    this.streams.clear();
    this.signals.clear();
    this.functions.clear();
  }

  keepFunction(callback: (...args: unknown[]) => unknown): number {
    const id = this.next++;
    this.functions.set(id, callback);
    this.kept?.push(id);
    return id;
  }

  keepSignal(signal: AbortSignal): number {
    const id = this.next++;
    const abort = () => this.send({ kind: 'abort', signal: id });
    if (signal.aborted) queueMicrotask(abort);
    else signal.addEventListener('abort', abort, { once: true });
    return id;
  }

  keepStream(stream: AsyncIterable<unknown>): number {
    const id = this.next++;
    const { kept = [] } = this;
    // Starts after the message that announces the stream. Callbacks in the same message live as long as the stream.
    queueMicrotask(() => this.pump(id, stream).finally(() => this.letGo(kept)));
    return id;
  }

  functionFor(id: number): (...args: unknown[]) => void {
    return (...args) => {
      this.send({ kind: 'invoke', function: id, args });
    };
  }

  signalFor(id: number): AbortSignal {
    const controller = new AbortController();
    this.signals.set(id, controller);
    return controller.signal;
  }

  streamFor(id: number): AsyncIterable<unknown> {
    const stream = new AsyncQueue();
    this.streams.set(id, stream);
    return stream;
  }

  private letGo(functions: number[]): void {
    for (const id of functions) this.functions.delete(id);
  }

  private async pump(id: number, stream: AsyncIterable<unknown>): Promise<void> {
    try {
      for await (const value of stream) {
        this.send({ kind: 'piece', stream: id, value });
        await this.drained();
      }
      this.send({ kind: 'end', stream: id });
    } catch (error) {
      this.send({ kind: 'end', stream: id, message: errorText(error) });
    }
  }
}

export const errorText = (error: unknown): string => (error instanceof Error ? error.message : String(error));
