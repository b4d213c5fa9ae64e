import { stat, truncate } from 'node:fs/promises';
import { type Answer, ConnectionError, type OutgoingRequest, send } from '../shared/outgoing.ts';
import { bodyLength, saveBody } from './saveBody.ts';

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

/** A file that grows. */
export interface Part {
  url: string;
  bytesDownloaded: number;
  /** 0 until known. */
  bytesTotal: number;
  /** By which the server tells whether its file is still the same one; "" when it has no such mark. */
  validator: string;
}

export interface FetchOptions {
  ownPorts: ReadonlySet<number>;
  signal: AbortSignal;
  /** The part's facts may have changed; `from` bytes are kept. */
  onAnswer(from: number): Promise<void>;
  onWritten(bytes: number): void;
}

/** One connection's worth of a download: goes on from the end of `path`, or starts afresh where the file changed. */
export async function fetchRest(part: Part, path: string, options: FetchOptions): Promise<void> {
  const have = await sizeOf(path);
  if (have > 0 && have === part.bytesTotal) return;
  const goesOn = have > 0 && part.validator !== '';
  const answer = await ask(part.url, goesOn ? { range: `bytes=${have}-`, 'if-range': part.validator } : {}, options);
  const from = goesOn ? continuation(answer, part, have) : 0;
  if (from === undefined) {
    answer.cancel();
    await truncate(path, 0);
    return fetchRest(part, path, options);
  }
  if (!answer.ok) {
    answer.cancel();
    const text = `The server answered ${answer.status} ${answer.statusText}`.trim();
    throw PASSING.includes(answer.status) ? new ConnectionError(text) : new Refusal(text, answer.status);
  }
  try {
    if (from === 0) {
      if (have) await truncate(path, 0);
      part.validator = validatorOf(answer);
      part.bytesTotal = bodyLength(answer);
    }
    await options.onAnswer(from);
  } catch (error) {
    answer.cancel();
    throw error;
  }
  await saveBody(answer, path, options.onWritten);
  const now = await sizeOf(path);
  // Some servers give a long file in pieces.
  if (answer.status === 206 && now > from && now < part.bytesTotal) return fetchRest(part, path, options);
  if (part.bytesTotal && now !== part.bytesTotal) throw new Refusal('The server sent only a part of the file');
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
function continuation(answer: Answer, part: Part, have: number): number | undefined {
  if (answer.status === 416) return undefined;
  if (answer.status !== 206) return 0;
  const [, start, total] = /^bytes (\d+)-\d+\/(\d+|\*)/.exec(answer.headers['content-range'] ?? '') ?? [];
  // Some servers look at the range alone, and would mix two versions of a file.
  const isSame = [part.validator, ''].includes(validatorOf(answer));
  const sameLength = !part.bytesTotal || total === '*' || Number(total) === part.bytesTotal;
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
