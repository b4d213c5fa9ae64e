import { stat, truncate } from 'node:fs/promises';
import { type Answer, ConnectionError, type OutgoingRequest, send } from '../shared/outgoing.ts';
import { bodyLength, saveBody } from './saveBody.ts';
import type { Task } from './Task.ts';

const LONGEST_SILENCE_MS = 60_000;
/** Answers of a server that is only busy or starting. */
const PASSING = [408, 425, 429, 500, 502, 503, 504];

/** The server doesn't give this file: another try of the same kind is of no use. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 0,
  ) {
    super(message);
  }
}

export interface FetchOptions {
  ownPorts: ReadonlySet<number>;
  signal: AbortSignal;
  /** The task's facts may have changed; `from` bytes are kept. */
  onAnswer(from: number): Promise<void>;
  onWritten(bytes: number): void;
}

/** One connection's worth of a download: goes on from the end of `path`, or starts afresh where the file changed. */
export async function fetchRest(task: Task, path: string, options: FetchOptions): Promise<void> {
  const have = await sizeOf(path);
  if (have > 0 && have === task.bytesTotal) return;
  const goesOn = have > 0 && task.validator !== '';
  const answer = await ask(task.url, goesOn ? { range: `bytes=${have}-`, 'if-range': task.validator } : {}, options);
  const from = goesOn ? continuation(answer, task, have) : 0;
  if (from === undefined) {
    answer.cancel();
    await truncate(path, 0);
    return fetchRest(task, path, options);
  }
  if (!answer.ok) {
    answer.cancel();
    const text = `The server answered ${answer.status} ${answer.statusText}`.trim();
    throw PASSING.includes(answer.status) ? new ConnectionError(text) : new Refusal(text, answer.status);
  }
  try {
    if (from === 0) {
      if (have) await truncate(path, 0);
      task.validator = validatorOf(answer);
      task.bytesTotal = bodyLength(answer);
    }
    await options.onAnswer(from);
  } catch (error) {
    answer.cancel();
    throw error;
  }
  await saveBody(answer, path, options.onWritten);
  const now = await sizeOf(path);
  // Some servers give a long file in pieces.
  if (answer.status === 206 && now > from && now < task.bytesTotal) return fetchRest(task, path, options);
  if (task.bytesTotal && now !== task.bytesTotal) throw new Refusal('The server sent only a part of the file');
}

function ask(url: string, headers: Record<string, string>, options: FetchOptions): Promise<Answer> {
  const request: OutgoingRequest = {
    url,
    headers: { 'accept-encoding': 'identity', ...headers },
    signal: options.signal,
    idleMs: LONGEST_SILENCE_MS,
  };
  return send(options.ownPorts, request);
}

/** Where the answer begins; nothing when it fits neither the beginning nor the bytes that are here. */
function continuation(answer: Answer, task: Task, have: number): number | undefined {
  if (answer.status === 416) return undefined;
  if (answer.status !== 206) return 0;
  const [, start, total] = /^bytes (\d+)-\d+\/(\d+|\*)/.exec(answer.headers['content-range'] ?? '') ?? [];
  // Some servers look at the range alone, and would mix two versions of a file.
  const isSame = [task.validator, ''].includes(validatorOf(answer));
  const sameLength = !task.bytesTotal || total === '*' || Number(total) === task.bytesTotal;
  return Number(start) === have && isSame && sameLength ? have : undefined;
}

function validatorOf({ headers }: Answer): string {
  if (headers['content-encoding']) return '';
  // A weak mark doesn't promise the same bytes.
  return headers.etag?.startsWith('"') ? headers.etag : (headers['last-modified'] ?? '');
}

export async function sizeOf(path: string): Promise<number> {
  return stat(path).then(
    (found) => found.size,
    () => 0,
  );
}
