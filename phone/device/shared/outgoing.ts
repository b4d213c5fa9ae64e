import { lookup as lookUp } from 'node:dns';
import { type ClientRequest, Agent as HttpAgent, type IncomingMessage, request as openHttp } from 'node:http';
import { Agent as HttpsAgent, request as openHttps } from 'node:https';
import { BlockList, isIP, type LookupFunction } from 'node:net';
import { pipeline, type Readable } from 'node:stream';
import { constants, createBrotliDecompress, createGunzip } from 'node:zlib';
import { everyByte } from './everyByte.ts';

const MOST_REDIRECTS = 20;
const REDIRECTS = [301, 302, 303, 307, 308];
/** What may follow a redirect to another server: nothing that was meant for the first alone. */
const HARMLESS_HEADERS =
  /^(accept|accept-encoding|accept-language|content-length|content-type|if-range|range|user-agent)$/i;
const KEEP_OPEN_MS = 60_000;
const PROBE_AFTER_MS = 30_000;

const httpAgent = new HttpAgent({ keepAlive: true, timeout: KEEP_OPEN_MS });
const httpsAgent = new HttpsAgent({ keepAlive: true, timeout: KEEP_OPEN_MS });

/** Addresses by which this machine reaches itself. */
const loopback = new BlockList();
loopback.addSubnet('127.0.0.0', 8, 'ipv4');
loopback.addAddress('0.0.0.0', 'ipv4');
loopback.addAddress('::1', 'ipv6');
loopback.addAddress('::', 'ipv6');

export interface OutgoingRequest {
  method?: string;
  url: string;
  headers?: Record<string, string>;
  /** A function gives a stream, made anew for every attempt; its length stands in the headers. */
  body?: string | Uint8Array | (() => Readable);
  signal?: AbortSignal;
  /** Ends the request when nothing has come for so long. */
  idleMs?: number;
}

export interface Answer {
  ok: boolean;
  status: number;
  statusText: string;
  /** Names in lower case. */
  headers: Record<string, string>;
  /** Unpacked. Whoever doesn't read it to its end calls `cancel`. */
  body: AsyncIterable<Buffer>;
  cancel(): void;
}

/** No answer, or only part of one: it may go better another time. */
export class ConnectionError extends Error {}

/** An address that the app must not reach. */
export class ForbiddenAddress extends Error {}

/** Every request of the app into the network: http and https only, and never the phone's own server. */
export async function send(ownPorts: ReadonlySet<number>, request: OutgoingRequest): Promise<Answer> {
  let next = request;
  let url = checkedAddress(request.url, ownPorts);
  for (let redirects = 0; redirects <= MOST_REDIRECTS; redirects++) {
    const answer = await ask(url, next, ownPorts);
    const location = answer.headers.location;
    if (!location || !REDIRECTS.includes(answer.status)) return answer;
    answer.cancel();
    const target = checkedAddress(location, ownPorts, url);
    next = redirected(next, answer.status, target.origin === url.origin);
    url = target;
  }
  throw new Error(`${new URL(request.url).host} redirects without end`);
}

function checkedAddress(address: string, ownPorts: ReadonlySet<number>, base?: URL): URL {
  if (!URL.canParse(address, base)) throw new ForbiddenAddress(`"${address}" is not a web address`);
  const url = new URL(address, base);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') {
    throw new ForbiddenAddress(`Only http and https addresses can be reached, not "${url.protocol}"`);
  }
  const host = bareHost(url);
  if (isIP(host)) refuseOwnServer(host, url, ownPorts);
  return url;
}

const bareHost = (url: URL) => url.hostname.replace(/^\[|\]$/g, '');
const portOf = (url: URL) => Number(url.port || (url.protocol === 'https:' ? 443 : 80));

function refuseOwnServer(ip: string, url: URL, ownPorts: ReadonlySet<number>): void {
  const isOwn = ownPorts.has(portOf(url)) && loopback.check(ip, isIP(ip) === 6 ? 'ipv6' : 'ipv4');
  if (isOwn) throw new ForbiddenAddress(`${url.host} is this phone itself`);
}

/** Looks a name up and checks what the connection then uses: a second look-up can't slip another address in. */
function checkedLookup(url: URL, ownPorts: ReadonlySet<number>): LookupFunction {
  return (hostname, options, callback) => {
    lookUp(hostname, { ...options, all: true }, (error, found) => {
      if (error) return callback(error, '');
      try {
        for (const { address } of found) refuseOwnServer(address, url, ownPorts);
      } catch (refusal) {
        return callback(refusal as Error, '');
      }
      if (options.all) callback(null, found);
      else callback(null, found[0]?.address ?? '', found[0]?.family);
    });
  };
}

function redirected(request: OutgoingRequest, status: number, sameServer: boolean): OutgoingRequest {
  const method = request.method?.toUpperCase() ?? 'GET';
  const becomesGet = (status === 303 && method !== 'HEAD') || (status < 303 && method === 'POST');
  const kept = Object.entries(request.headers ?? {}).filter(
    ([name]) => (sameServer || HARMLESS_HEADERS.test(name)) && !(becomesGet && /^content-/i.test(name)),
  );
  const headers = Object.fromEntries(kept);
  return becomesGet ? { ...request, headers, method: 'GET', body: undefined } : { ...request, headers };
}

async function ask(url: URL, request: OutgoingRequest, ownPorts: ReadonlySet<number>): Promise<Answer> {
  const { signal } = request;
  try {
    const response = await respond(url, request, ownPorts);
    const stream = unpacked(response);
    const status = response.statusCode ?? 0;
    return {
      ok: status >= 200 && status < 300,
      status,
      statusText: response.statusMessage ?? '',
      headers: plainHeaders(response),
      body: inPlainWords(everyByte(stream), url, signal),
      cancel: () => stream.destroy(),
    };
  } catch (error) {
    throw plainError(error, url, signal);
  }
}

function respond(
  url: URL,
  request: OutgoingRequest,
  ownPorts: ReadonlySet<number>,
  fresh = false,
): Promise<IncomingMessage> {
  const { method = 'GET', body, signal, idleMs } = request;
  const isSecure = url.protocol === 'https:';
  const open = isSecure ? openHttps : openHttp;
  return new Promise((resolve, reject) => {
    const outgoing = open(url, {
      method: method.toUpperCase(),
      headers: { accept: '*/*', 'accept-encoding': 'gzip, br', 'user-agent': 'Veyra', ...lowerCase(request.headers) },
      agent: fresh ? false : isSecure ? httpsAgent : httpAgent,
      lookup: checkedLookup(url, ownPorts),
      signal,
    });
    outgoing.on('response', resolve);
    // Node waits for ever when a server changes to something else than was asked for.
    outgoing.on('upgrade', (_response, socket) => {
      socket.destroy();
      reject(new Error(`${url.host} does not answer as a web server`));
    });
    outgoing.on('socket', (socket) => socket.setKeepAlive(true, PROBE_AFTER_MS));
    outgoing.on('error', (error: NodeJS.ErrnoException) => {
      // The server had closed the connection that was kept open: this request never reached it.
      const wasStale = outgoing.reusedSocket && (error.code === 'ECONNRESET' || error.code === 'EPIPE');
      if (wasStale && !fresh && !signal?.aborted) respond(url, request, ownPorts, true).then(resolve, reject);
      else reject(error);
    });
    if (idleMs) {
      outgoing.setTimeout(idleMs, () => outgoing.destroy(new ConnectionError(`${url.host} stopped sending`)));
    }
    sendBody(outgoing, body);
  });
}

function sendBody(outgoing: ClientRequest, body: OutgoingRequest['body']): void {
  if (typeof body !== 'function') {
    outgoing.end(body);
    return;
  }
  pipeline(body(), outgoing, (error) => {
    if (error) outgoing.destroy(error);
  });
}

const lowerCase = (headers: Record<string, string> = {}) =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

function plainHeaders(response: IncomingMessage): Record<string, string> {
  const pairs = Object.entries(response.headers).map(([name, value]) => [name, String(value ?? '')]);
  return Object.fromEntries(pairs);
}

function unpacked(response: IncomingMessage): Readable {
  // Flushed at once: a reply that is streamed piece by piece stays so.
  const gzip = { flush: constants.Z_SYNC_FLUSH, finishFlush: constants.Z_SYNC_FLUSH };
  const brotli = { flush: constants.BROTLI_OPERATION_FLUSH, finishFlush: constants.BROTLI_OPERATION_FLUSH };
  const encoding = response.headers['content-encoding']?.toLowerCase();
  if (encoding === 'gzip' || encoding === 'x-gzip') return pipeline(response, createGunzip(gzip), () => {});
  if (encoding === 'br') return pipeline(response, createBrotliDecompress(brotli), () => {});
  return response;
}

async function* inPlainWords(body: AsyncIterable<Buffer>, url: URL, signal?: AbortSignal): AsyncGenerator<Buffer> {
  try {
    yield* body;
  } catch (error) {
    throw plainError(error, url, signal);
  }
}

const BROKEN: Record<string, string> = {
  ENOTFOUND: 'was not found. Is there a connection to the internet?',
  EAI_AGAIN: 'was not found. Is there a connection to the internet?',
  ECONNREFUSED: 'does not answer',
  EHOSTUNREACH: 'could not be reached',
  ENETUNREACH: 'could not be reached',
  ETIMEDOUT: 'could not be reached',
  ECONNRESET: 'broke the connection',
  EPIPE: 'broke the connection',
  ERR_STREAM_PREMATURE_CLOSE: 'broke the connection',
};

function plainError(error: unknown, url: URL, signal?: AbortSignal): Error {
  if (signal?.aborted) return Object.assign(new Error('The request was stopped'), { name: 'AbortError' });
  const { code = '' } = error as NodeJS.ErrnoException;
  const words = BROKEN[code];
  if (words) return new ConnectionError(`${url.host} ${words}`);
  return error instanceof Error ? error : new Error(String(error));
}
