import { errorText } from './WireEndpoint.ts';

/** Error message of calls that have lost their answer, because the device has ended. */
export const NO_ANSWER = "Veyra isn't running.";

/** A call to another thread or process. */
export interface Call {
  id: number;
  operation: string;
  args: unknown[];
}

export interface Answer {
  id: number;
  result?: unknown;
  /** The message of the error if the call has failed. */
  error?: string;
}

// biome-ignore lint/suspicious/noExplicitAny: each program names its own values.
export type Operations = Record<string, (...args: any[]) => unknown>;

/** The caller's side of calls to another thread or process. */
export class PendingCalls {
  private readonly pending = new Map<number, { resolve(result: never): void; reject(error: Error): void }>();
  private lastId = 0;

  get isEmpty(): boolean {
    return this.pending.size === 0;
  }

  /** `send` sends the call with this id. The promise settles when the answer arrives. */
  add<Result>(send: (id: number) => void): Promise<Result> {
    return new Promise<Result>((resolve, reject) => {
      const id = ++this.lastId;
      send(id);
      this.pending.set(id, { resolve, reject });
    });
  }

  /** Ignores answers to unknown calls. */
  settle({ id, result, error }: Answer): void {
    const call = this.pending.get(id);
    this.pending.delete(id);
    if (error === undefined) call?.resolve(result as never);
    else call?.reject(new Error(error));
  }

  failAll(error: Error): void {
    const calls = [...this.pending.values()];
    this.pending.clear();
    for (const call of calls) call.reject(error);
  }
}

/** The other side: runs the operation and returns the answer. */
export async function answerCall(operations: Operations, { id, operation, args }: Call): Promise<Answer> {
  try {
    return { id, result: await operations[operation]?.(...args) };
  } catch (error) {
    return { id, error: errorText(error) };
  }
}
