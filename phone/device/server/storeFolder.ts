import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { homedir } from 'node:os';
import { join, normalize, resolve } from 'node:path';
import { Access } from './access.ts';
import { refuse, sendFile } from './sendFile.ts';

/**
 * Returns the address of the store for models and archives. If the store is a local folder, starts a server for it, so
 * that its files can be downloaded like any other. Only this machine can reach that server.
 */
export async function addressOfStore(store: string, wantedPort: number): Promise<string> {
  if (/^https?:\/\//.test(store)) return store.replace(/\/+$/, '');
  const folder = resolve(store.replace(/^~(?=$|[/\\])/, homedir()));
  if (!existsSync(folder)) {
    console.warn(`DOWNLOAD_STORE: ${folder} isn't there. Until it is, no models and mini-apps can be downloaded.`);
  }
  let port = 0;
  const server = createServer((request, response) => {
    const path = decodedPath(request.url);
    if (!Access.isOwnAddress(request, port) || path === undefined) return refuse(response, 403);
    // `normalize` removes all ".." at the beginning of the path.
    void sendFile(request, response, join(folder, normalize(path)), 'no-cache');
  });
  const listen = (wanted: number) =>
    new Promise<void>((done, fail) => server.once('error', fail).listen(wanted, '127.0.0.1', done));
  await listen(wantedPort).catch(() => listen(0));
  server.unref();
  port = (server.address() as AddressInfo).port;
  return `http://127.0.0.1:${port}`;
}

function decodedPath(url = '/'): string | undefined {
  try {
    return decodeURIComponent(new URL(url, 'http://localhost').pathname);
  } catch {
    return undefined;
  }
}
