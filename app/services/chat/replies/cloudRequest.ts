import type { HttpRequest, HttpStream } from '../../../../phone/ports/http.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { Refusal } from '../../cloud/withAccount.ts';
import { messageOf } from '../../utils/errors.ts';
import { withoutKey } from './apiKey.ts';

/** Longest part of a server's answer that an alert shows. */
const MAXIMUM_ERROR_LENGTH = 1500;

export interface ErrorResponse {
  status: number;
  statusText: string;
  body: string;
}

export interface CloudRequest {
  url: string;
  headers: Record<string, string>;
  body: unknown;
  /** Stops the request, which isn't an error. */
  stopped: AbortSignal;
  /** The API key. It is removed from error messages. */
  secret: string;
  describeError(refused: ErrorResponse): string;
  /** The message when the server sends a web page, if the user hasn't entered its address. */
  pageError?: string;
  /** Gets the answer piece by piece. Returns true when it is complete. */
  onText(text: string): boolean | undefined;
  /** Passed to `onText` after the last piece, to complete what the server has left unfinished. */
  end?: string;
}

/** Posts JSON and reads the streamed answer until it ends or is stopped. */
export async function streamCloudRequest(request: CloudRequest): Promise<void> {
  const { stopped, secret } = request;
  if (stopped.aborted) return;
  try {
    await readAnswer(request, {
      method: 'POST',
      url: request.url,
      headers: request.headers,
      body: JSON.stringify(request.body),
      signal: stopped,
    });
  } catch (error) {
    if (stopped.aborted) return;
    const message = withoutKey(messageOf(error), secret);
    throw error instanceof Refusal ? new Refusal(error.status, message) : new Error(message);
  }
}

async function readAnswer(request: CloudRequest, httpRequest: HttpRequest): Promise<void> {
  const answer = await phone.http.stream(httpRequest);
  if (!answer.ok) {
    const body = withoutKey(await readStart(answer), request.secret).slice(0, MAXIMUM_ERROR_LENGTH);
    const { status, statusText } = answer;
    throw new Refusal(status, request.describeError({ status, statusText, body }));
  }
  if (answer.headers['content-type']?.startsWith('text/html')) {
    answer.cancel();
    if (request.pageError) throw new Error(request.pageError);
    throw new Error('This address answers with a web page, not with a reply. Please check the API endpoint.');
  }
  try {
    for await (const text of answer.chunks) {
      if (request.onText(text) || request.stopped.aborted) return;
    }
    if (request.end) request.onText(request.end);
  } finally {
    answer.cancel();
  }
}

/** Reads more than is shown, so that a key in the text is whole and can be removed. */
async function readStart({ chunks, cancel }: HttpStream): Promise<string> {
  let start = '';
  for await (const text of chunks) {
    start += text;
    if (start.length > 2 * MAXIMUM_ERROR_LENGTH) break;
  }
  cancel();
  return start;
}

export const isWebPage = (body: string) => /^\s*<(!doctype\s+html|html)\b/i.test(body);

/** The message in the body of an error response; "" if that is a web page. */
export function errorMessageIn(body: string): string {
  if (isWebPage(body)) return '';
  try {
    const answer: { message?: unknown; detail?: unknown } | null = JSON.parse(body);
    const detail = (answer?.detail as { message?: unknown } | undefined)?.message ?? answer?.detail;
    return findError(answer) ?? [answer?.message, detail].find((text) => typeof text === 'string') ?? body;
  } catch {
    return body;
  }
}

/** The error message in a part of an answer, if there is one. */
export function findError(object: unknown): string | undefined {
  const { error, object: kind, message, statusCode } = (object ?? {}) as Record<string, unknown>;
  if (typeof message === 'string' && (kind === 'error' || statusCode)) return message;
  if (!error) return undefined;
  if (typeof error === 'string') return error;
  const details = error as { message?: unknown; code?: unknown; type?: unknown };
  const cause = typeof details.message === 'string' ? details.message : JSON.stringify(error);
  const code = details.code ?? details.type;
  return code === undefined || code === null ? cause : `${code} ${cause}`;
}
