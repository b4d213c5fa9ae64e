import type { HttpRequest, HttpStream } from '../../../../phone/ports/http.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { messageOf } from '../../utils/errors.ts';
import { withoutKey } from './apiKey.ts';

/** Letters of an alert that can still be read. */
const LONGEST_REFUSAL = 1500;

export interface RefusedRequest {
  status: number;
  statusText: string;
  body: string;
}

export interface CloudRequest {
  url: string;
  headers: Record<string, string>;
  body: unknown;
  /** Ends the answer early, which is no failure. */
  stopped: AbortSignal;
  /** Never appears in a failure, even when the server repeats it. */
  secret: string;
  describeRefusal(refused: RefusedRequest): string;
  /** Gets the answer as it arrives; true ends it. */
  onText(text: string): boolean | undefined;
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
    if (!stopped.aborted) throw new Error(withoutKey(messageOf(error), secret));
  }
}

async function readAnswer(request: CloudRequest, httpRequest: HttpRequest): Promise<void> {
  const answer = await phone.http.stream(httpRequest);
  if (!answer.ok) {
    const body = withoutKey(await readStart(answer), request.secret).slice(0, LONGEST_REFUSAL);
    throw new Error(request.describeRefusal({ status: answer.status, statusText: answer.statusText, body }));
  }
  if (answer.headers['content-type']?.startsWith('text/html')) {
    answer.cancel();
    throw new Error('This address answers with a web page, not with a reply. Please check the API endpoint.');
  }
  try {
    for await (const text of answer.chunks) {
      if (request.onText(text) || request.stopped.aborted) break;
    }
  } finally {
    answer.cancel();
  }
}

/** Some servers refuse with a whole web page. A little more than is shown, so that no key in it is cut. */
async function readStart({ chunks, cancel }: HttpStream): Promise<string> {
  let start = '';
  for await (const text of chunks) {
    start += text;
    if (start.length > 2 * LONGEST_REFUSAL) break;
  }
  cancel();
  return start;
}

/** The failure that a server reports within its answer, if this object is one. */
export function reportedFailure(object: unknown): string | undefined {
  const { error, object: kind, message } = (object ?? {}) as { error?: unknown; object?: unknown; message?: unknown };
  if (kind === 'error' && typeof message === 'string') return message;
  if (!error) return undefined;
  if (typeof error === 'string') return error;
  const details = error as { message?: unknown; code?: unknown; type?: unknown };
  const cause = typeof details.message === 'string' ? details.message : JSON.stringify(error);
  const code = details.code ?? details.type;
  return code === undefined || code === null ? cause : `${code} ${cause}`;
}
