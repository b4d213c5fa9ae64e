import { createHash } from 'node:crypto';
import { readFile, stat } from 'node:fs/promises';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join, sep } from 'node:path';
import { WebSocketServer } from 'ws';
import { signChallenge, VISIT_PATH } from '../../ports/deviceProof.ts';
import { LIVE2D_CORE } from '../../ports/RNCubism.ts';
import { errorText } from '../../ports/WireEndpoint.ts';
import type { Device } from '../device.ts';
import { readBody } from '../shared/readBody.ts';
import { Access } from './access.ts';
import { operationOf } from './calls.ts';
import { BadRequest, readHeadlessRequest } from './headlessRequest.ts';
import { isSameUser } from './isSameUser.ts';
import { framePolicy, PYTHON_FRAME } from './pythonFrame.ts';
import { refuse, sendFile } from './sendFile.ts';
import { servePages } from './servePages.ts';

const LARGEST_MESSAGE = 1 << 30;
/** Whoever sends it isn't known yet. */
const LARGEST_KEY = 1 << 10;
const YEAR = 'public, max-age=31536000, immutable';
const FRESH = 'no-cache';

export interface ServerOptions {
  device: Device;
  access: Access;
  pageFolder: string;
  /** 0 chooses any free port. */
  port: number;
}

export interface RunningServer {
  port: number;
  close(): Promise<void>;
}

type Handler = (request: IncomingMessage, response: ServerResponse, path: string, url: URL) => Promise<void> | void;

/** Serves the page, its files and its WebSocket, only to this machine. */
export async function startServer({ device, access, pageFolder, port: wanted }: ServerOptions): Promise<RunningServer> {
  const { config, appPaths, fileAddresses, ownPorts } = device.context;
  fileAddresses.base = `/files/${access.fileKey}`;

  /** The first route whose start matches the path is used. */
  const routes: [start: string, handle: Handler][] = [
    ['/files/', sendStoredFile],
    ['/assets/', (request, response, name) => sendBelow(config.assetsFolder, name, request, response, FRESH)],
    ['/code/', (request, response, name) => sendBelow(join(pageFolder, 'code'), name, request, response, YEAR)],
    ['/config.js', sendConfig],
    [
      `/${LIVE2D_CORE}`,
      (request, response) => sendFile(request, response, join(config.dataFolder, LIVE2D_CORE), FRESH),
    ],
    ['/phone', sendProof],
    ['/key', giveToken],
    ['/upload', receiveUpload],
    ['/sign-in', finishSignIn],
    ['/headless', receiveHeadlessRequest],
    ['/control/', runControlOperation],
    [PYTHON_FRAME, sendPythonFrame],
    ['/', sendPage],
  ];

  const port = { number: wanted };
  const handle = async (request: IncomingMessage, response: ServerResponse) => {
    try {
      response.setHeader('X-Content-Type-Options', 'nosniff');
      response.setHeader('Cross-Origin-Resource-Policy', 'same-origin');
      response.setHeader('Referrer-Policy', 'no-referrer');
      if (!Access.isOwnAddress(request, port.number)) return refuse(response, 403);
      const url = new URL(request.url ?? '/', 'http://localhost');
      const route = routes.find(([start]) => url.pathname.startsWith(start));
      if (route) await route[1](request, response, url.pathname.slice(route[0].length), url);
    } catch (error) {
      console.error('A request failed:', error);
      if (!response.headersSent) refuse(response, error instanceof URIError ? 400 : 500);
      else response.destroy();
    }
  };

  function isAllowed(request: IncomingMessage): boolean {
    return access.isToken(request.headers['x-veyra-token']);
  }

  /** Proves to the page that this is the device, before the page sends its token. */
  async function sendProof(_: IncomingMessage, response: ServerResponse, _path: string, url: URL): Promise<void> {
    response.setHeader('Cache-Control', 'no-store');
    // A later start asks whose files it would replace.
    response.setHeader('x-veyra-process', String(process.pid));
    response.end(await signChallenge(access.token, port.number, url.searchParams.get('challenge') ?? ''));
  }

  /** Exchanges a one-time key for the token. Only for the same user, because others may have read the key. */
  async function giveToken(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const key = isSameUser(request.socket) ? await bodyOf(request, LARGEST_KEY).catch(() => '') : '';
    if (!access.redeemKey(key)) return refuse(response, 403);
    response.setHeader('Cache-Control', 'no-store');
    response.end(access.token);
  }

  /** The policy prevents stored files from running scripts as the app. */
  async function sendStoredFile(request: IncomingMessage, response: ServerResponse, path: string): Promise<void> {
    const [key = '', ...names] = path.split('/').map(decodeURIComponent);
    if (!access.isFileKey(key)) return refuse(response, 403);
    response.setHeader(
      'Content-Security-Policy',
      "default-src 'none'; style-src 'unsafe-inline'; frame-ancestors 'self'; sandbox",
    );
    const source = names[0] === 'shared' ? (names[1] ?? '') : `/${names.join('/')}`;
    const file = await appPaths.realSource(source).catch(() => undefined);
    if (!file) return refuse(response, 404);
    // Deleted files must not remain in the browser's cache.
    await sendFile(request, response, file, 'no-store');
  }

  async function sendPage(
    request: IncomingMessage,
    response: ServerResponse,
    path: string,
    { search, searchParams }: URL,
  ): Promise<void> {
    response.setHeader('Content-Security-Policy', pagePolicy(port.number, config.services));
    // The page that opened this one gets no access to it.
    response.setHeader('Cross-Origin-Opener-Policy', 'same-origin-allow-popups');
    const isVisitPage = `/${path}` === VISIT_PATH;
    // For every path, because a path can be written in many ways.
    if (!isVisitPage && Access.isVisit(request, searchParams)) {
      response.setHeader('Location', `${VISIT_PATH}${search}`);
      return refuse(response, 302);
    }
    await sendBelow(pageFolder, isVisitPage ? 'index.html' : path || 'index.html', request, response, FRESH);
  }

  async function sendPythonFrame(_request: IncomingMessage, response: ServerResponse): Promise<void> {
    const html = await readFile(join(pageFolder, PYTHON_FRAME), 'utf8');
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.setHeader('Cache-Control', FRESH);
    response.setHeader('Content-Security-Policy', framePolicy(html));
    response.end(html);
  }

  function sendConfig(_request: IncomingMessage, response: ServerResponse): void {
    response.setHeader('Content-Type', 'text/javascript; charset=utf-8');
    response.setHeader('Cache-Control', 'no-store');
    response.end(`globalThis.veyraConfig = ${JSON.stringify({ ...config.services, checks: config.checks })};`);
  }

  async function receiveUpload(
    request: IncomingMessage,
    response: ServerResponse,
    _path: string,
    url: URL,
  ): Promise<void> {
    if (request.method !== 'POST' || !isAllowed(request)) return refuse(response, 403);
    response.setHeader('Content-Type', 'application/json');
    try {
      response.end(JSON.stringify(await device.receiveUpload(url.searchParams.get('name') ?? '', request)));
    } catch (error) {
      response.writeHead(500).end(JSON.stringify({ message: errorText(error) }));
    }
  }

  /** The sign-in service redirects the user to this address. The `state` parameter authorises the request. */
  async function finishSignIn(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const text = await device.finishSignIn(`http://${request.headers.host}${request.url}`);
    response.setHeader('Content-Type', 'text/html; charset=utf-8');
    response.setHeader('Content-Security-Policy', "default-src 'none'");
    response.end(`<!doctype html><title>Veyra</title><p>${text}</p>`);
  }

  /** Takes a request from another program of the user. It is kept until a page is open. */
  async function receiveHeadlessRequest(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.method !== 'POST') return refuse(response, 405, 'Requests are sent with POST.');
    if (!isAllowed(request)) return refuse(response, 403, 'x-veyra-token must be what the file "token" holds.');
    try {
      const data = await readHeadlessRequest(await bodyOf(request), appPaths);
      await operationOf(device.ports, 'entries', 'requestHeadless')(data);
      response.writeHead(202).end();
    } catch (error) {
      refuse(response, error instanceof BadRequest ? 400 : 500, errorText(error));
    }
  }

  /** Runs an operation of the control port, for tests without a page. */
  async function runControlOperation(
    request: IncomingMessage,
    response: ServerResponse,
    operation: string,
  ): Promise<void> {
    if (request.method !== 'POST' || !isAllowed(request) || !config.checks) return refuse(response, 403);
    const args = JSON.parse((await bodyOf(request)) || '[]') as unknown[];
    const result = await operationOf(device.ports, 'control', operation)(...args);
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify(result ?? null));
  }

  const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_MESSAGE, perMessageDeflate: false });
  const welcome = servePages(device, await versionOf(pageFolder, config.dataFolder));

  const upgrade = (request: IncomingMessage, socket: import('node:stream').Duplex, head: Buffer) => {
    // Without a listener, a socket error would end the process.
    socket.on('error', () => {});
    const [name, token] = String(request.headers['sec-websocket-protocol'] ?? '').split(/, */);
    const allowed = Access.isOwnAddress(request, port.number) && request.url === '/phone';
    if (!allowed || name !== 'veyra' || !access.isToken(token)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, welcome);
  };

  const servers: Server[] = [];
  const listen = async (host: string) => {
    const server = createServer(handle).on('upgrade', upgrade);
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject).listen(port.number, host, resolve);
    });
    port.number = (server.address() as AddressInfo).port;
    servers.push(server);
  };
  await listen('127.0.0.1');
  // Otherwise another program could use ::1 and answer for "localhost".
  await listen('::1').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'EADDRINUSE') throw error;
  });
  ownPorts.add(port.number);

  return {
    port: port.number,
    async close() {
      for (const client of sockets.clients) client.terminate();
      for (const server of servers) server.closeAllConnections();
      await Promise.all(servers.map((server) => new Promise((resolve) => server.close(resolve))));
    },
  };
}

async function bodyOf(request: IncomingMessage, largest = LARGEST_MESSAGE): Promise<string> {
  return (await readBody({ body: request }, largest)).toString();
}

/**
 * Identifies the page's build, because index.html contains the hashed names of all other files, and the data: after a
 * return to a backup "store.key" is another file. An open page would write over the messages of the backup.
 */
async function versionOf(pageFolder: string, dataFolder: string): Promise<string> {
  const page = await readFile(join(pageFolder, 'index.html')).catch(() => '');
  const { ino, birthtimeMs } = await stat(join(dataFolder, 'store.key'));
  return createHash('sha256').update(`${ino} ${birthtimeMs} ${page}`).digest('base64url');
}

async function sendBelow(
  folder: string,
  name: string,
  request: IncomingMessage,
  response: ServerResponse,
  cacheControl: string,
): Promise<void> {
  const file = join(folder, decodeURIComponent(name));
  if (!file.startsWith(folder + sep)) return refuse(response, 404);
  await sendFile(request, response, file, cacheControl);
}

/**
 * Allows only the page's own code, but encrypted pictures from everywhere. Others could be requests to devices at home, also
 * by a redirect, so they may come only from the servers in the settings.
 */
function pagePolicy(port: number, services: Record<string, string>): string {
  const servers = Object.values(services).filter((address) => address.startsWith('http:') && URL.canParse(address));
  const pictures = ["'self' data: blob: https:", ...servers.map((address) => new URL(address).origin)].join(' ');
  return [
    "default-src 'self'",
    "script-src 'self' 'wasm-unsafe-eval'",
    "style-src 'self' 'unsafe-inline'",
    `img-src ${pictures}`,
    `media-src ${pictures}`,
    "font-src 'self' data:",
    `connect-src 'self' data: blob: ws://localhost:${port} ws://127.0.0.1:${port}`,
    "frame-src 'self' blob: data:",
    "frame-ancestors 'self'",
    "base-uri 'none'",
    "form-action 'none'",
  ].join('; ');
}
