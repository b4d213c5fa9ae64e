import { once } from 'node:events';
import { mkdtemp, rm, stat, writeFile } from 'node:fs/promises';
import { type IncomingHttpHeaders, request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { connectClient } from '../../../tests/support/client.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { startDevice } from '../../../tests/support/testDevice.ts';
import { signChallenge } from '../../ports/deviceProof.ts';
import type { Device } from '../device.ts';
import { Access } from './access.ts';
import { type RunningServer, startServer } from './server.ts';

let folder: string;
let device: Device;
let access: Access;
let server: RunningServer;

beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  device = await startDevice(folder);
  access = await Access.read(folder, false);
  server = await startServer({ device, access, pageFolder: join(folder, 'page'), port: 0 });
});

afterAll(async () => {
  await server.close();
  await device.close();
  await rm(folder, { recursive: true });
});

interface Asked {
  method?: string;
  headers?: Record<string, string>;
  sent?: string;
}

interface Answered {
  status: number;
  headers: IncomingHttpHeaders;
  body: string;
}

function ask(path: string, { sent, ...asked }: Asked = {}): Promise<Answered> {
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port: server.port, path, ...asked }, (response) => {
      let body = '';
      response.on('data', (part) => {
        body += part;
      });
      response.on('end', () => resolve({ status: response.statusCode ?? 0, headers: response.headers, body }));
    })
      .on('error', reject)
      .end(sent);
  });
}

describe('strangers get nothing', () => {
  const own = () => `127.0.0.1:${server.port}`;

  it.each([
    ['a foreign host', 'GET', '/config.js', { host: 'evil.example' }],
    ['a foreign origin', 'GET', '/config.js', { origin: 'http://evil.example' }],
    ['another port of this machine', 'GET', '/config.js', { origin: 'http://localhost:1' }],
    ['an order with a wrong token', 'POST', '/control/shownNotices', { 'x-veyra-token': 'wrong' }],
    ['an upload without a token', 'POST', '/upload?name=a', {}],
    ["another program's request without a token", 'POST', '/headless', {}],
    ['a file without its key', 'GET', '/files/wrong/documents/a', {}],
    ['a key that is none', 'POST', '/key', {}],
  ])('%s', async (_name, method, path, headers) => {
    expect((await ask(path, { method, headers: { host: own(), ...headers } })).status).toBe(403);
  });

  it('paths outside the roots', async () => {
    const base = `/files/${access.fileKey}`;
    for (const path of [
      '/documents/..%2f..%2ftoken',
      '/etc/passwd',
      '/documents/%2e%2e/%2e%2e/token',
      '/shared/..%2ftoken',
    ]) {
      const { status, body } = await ask(base + path, { headers: { host: own() } });
      expect(status, path).toBeGreaterThanOrEqual(403);
      expect(body).toBe('');
    }
    expect((await ask('/assets/..%2f..%2fpackage.json', { headers: { host: own() } })).status).toBe(404);
  });

  it.each([
    ['a wrong token', 'wrong', {}],
    ['a foreign origin', undefined, { origin: 'http://evil.example' }],
    ['a foreign host', undefined, { host: 'evil.example' }],
  ])('the socket refuses %s', async (_name, token, headers) => {
    await expect(connectClient(server.port, token ?? access.token, headers)).rejects.toThrow('403');
  });
});

describe('the door', () => {
  const visit = (site: string, path = '/') =>
    ask(path, { headers: { 'sec-fetch-mode': 'navigate', 'sec-fetch-site': site } });

  it('takes what another program hands over, which waits for the app', async () => {
    // Only tests have this port.
    const { control } = device.ports;
    delete device.ports.control;
    onTestFinished(() => void Object.assign(device.ports, { control }));
    const headers = { 'x-veyra-token': access.token };
    const hand = (sent: string) => ask('/headless', { method: 'POST', headers, sent });
    const data = { action: 'remember', text: 'The key is under the mat.' };
    const answers = [
      await hand(JSON.stringify(data)),
      await hand('{"action":1}'),
      await hand('[]'),
      await hand('text'),
    ];
    expect(answers.map(({ status }) => status)).toEqual([202, 400, 400, 400]);
    const heard: unknown[] = [];
    const stop = device.ports.entries?.on('headless', (entry) => heard.push(entry.data));
    await vi.waitFor(() => expect(heard).toEqual([data]));
    stop?.();
  });

  it('gives the token for the key that opened the browser, once', async () => {
    const key = access.createOneTimeKey();
    const spend = (sent: string) => ask('/key', { method: 'POST', sent });
    expect((await spend(key.replace(/\d{5}\./, '99999.'))).status).toBe(403);
    expect((await spend(key)).body).toBe(access.token);
    expect((await spend(key)).status).toBe(403);
    vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() - 3_600_000);
    expect((await spend(access.createOneTimeKey())).status).toBe(403);
  });

  it('never opens with an empty token, as a full disk may have left it', async () => {
    const other = await mkdtemp(join(tmpdir(), 'veyra-'));
    onTestFinished(() => rm(other, { recursive: true }));
    await writeFile(join(other, 'token'), '');
    const renewed = await Access.read(other, false);
    expect(renewed.token).toMatch(/^[\w-]{32}$/);
    expect(renewed.isToken('')).toBe(false);
    expect((await Access.read(other, false)).token).toBe(renewed.token);
    expect((await stat(join(other, 'token'))).mode & 0o777).toBe(0o600);
  });

  it('proves itself for its own port, and never tells the token', async () => {
    const { body } = await ask('/phone?challenge=abc');
    expect(body).toBe(await signChallenge(access.token, server.port, 'abc'));
    expect(body).not.toBe(await signChallenge(access.token, server.port + 1, 'abc'));
  });

  it('asks whoever comes from another site first', async () => {
    for (const site of ['cross-site', 'same-site']) {
      for (const path of ['/', '/index.html', '/%69ndex.html', '/x%2f..%2findex.html', '/INDEX.HTML']) {
        const { status, headers } = await visit(site, `${path}?shared-text=a`);
        expect([status, headers.location]).toEqual([302, '/visit?shared-text=a']);
      }
    }
    expect((await visit('none')).status).not.toBe(302);
    expect((await visit('same-origin')).status).not.toBe(302);
  });

  it('lives on when sockets break off before they are refused', async () => {
    const head = `GET /phone HTTP/1.1\r\nHost: localhost:${server.port}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`;
    await Promise.all(
      Array.from(
        { length: 200 },
        () =>
          new Promise<void>((resolve) => {
            const socket = connect(server.port, '127.0.0.1', () => socket.write(head, () => socket.resetAndDestroy()));
            socket.on('error', () => {}).on('close', () => resolve());
          }),
      ),
    );
    expect((await ask('/config.js')).status).toBe(200);
  });
});

describe('the socket', () => {
  it.each([
    ['text that is no message', '{'],
    ['a gap that leads nowhere', '+[{"kind":"call"},[[["a","b"],"function",1]]]'],
    ['bytes without a text', Buffer.alloc(3)],
  ])('ends after %s, and the next one works', async (_name, data) => {
    const client = await connectClient(server.port, access.token);
    const closed = once(client.socket, 'close');
    client.socket.send(data);
    expect((await closed)[0]).toBe(1007);
    const next = await connectClient(server.port, access.token);
    await expect(next.call('documents.received', 'a', [5])).rejects.toThrow();
    expect(await next.call('store.get', 'a')).toBeNull();
    next.close();
  });

  it('lets the first page save what it holds before a second one begins', async () => {
    const first = await connectClient(server.port, access.token, {}, async (page) => {
      await page.call('store.get', 'a');
      await page.call('store.set', 'typed', 'the last word');
    });
    const second = await connectClient(server.port, access.token);
    expect(await second.call('store.get', 'typed')).toBe('the last word');
    expect(first.others).toEqual([{ kind: 'replaced' }]);
    second.close();
  });

  it('carries bytes, gaps, callbacks and failures', async () => {
    const client = await connectClient(server.port, access.token);
    const bytes = new Uint8Array(300_000).map((_, index) => index);
    await client.call('files.writeBytes', '/documents/a.bin', bytes);
    expect(await client.call('files.readBytes', '/documents/a.bin')).toEqual(bytes);
    const fractions: number[] = [];
    await client.call('files.copy', '/documents/a.bin', '/documents/b.bin', (fraction: number) =>
      fractions.push(fraction),
    );
    expect(fractions.at(-1)).toBe(1);
    await expect(client.call('files.readText', '/documents/none')).rejects.toThrow('none does not exist');
    await expect(client.call('files.constructor')).rejects.toThrow('has no');
    await expect(client.call('database.execute', 'SELECT ?, 1', [undefined])).resolves.toBeTruthy();
    client.close();
  });

  it('takes no more from a stream than a busy page reads', async () => {
    let sent = 0;
    const endless = await localServer((_request, response) => {
      const write = () => {
        do sent += 1 << 20;
        while (response.write(Buffer.alloc(1 << 20, 'a')));
      };
      response.on('drain', write);
      write();
    });
    const client = await connectClient(server.port, access.token);
    await client.call('http.stream', { url: endless.url });
    client.socket.pause();
    await vi.waitFor(
      () => {
        const before = sent;
        return wait(300).then(() => expect(sent).toBe(before));
      },
      { timeout: 5000 },
    );
    client.socket.terminate();
  });

  it('answers 1,000 calls in order, and one in under a millisecond', async () => {
    const client = await connectClient(server.port, access.token);
    const order: number[] = [];
    await Promise.all(
      Array.from({ length: 1000 }, (_, index) => client.call('store.get', `${index}`).then(() => order.push(index))),
    );
    expect(order).toEqual([...order].sort((a, b) => a - b));
    const times: number[] = [];
    for (let index = 0; index < 200; index++) {
      const started = performance.now();
      await client.call('store.get', 'a');
      times.push(performance.now() - started);
    }
    const median = times.sort((a, b) => a - b)[100] ?? Infinity;
    console.log(`A call and its answer: ${median.toFixed(3)} ms at the median`);
    expect(median).toBeLessThan(1);
    client.close();
  });

  it('gives what a page took in but never heard to the next one', async () => {
    const texts = async () => {
      const client = await connectClient(server.port, access.token);
      client.listen('entries', 'shared');
      await client.call('store.get', 'a');
      return client.others.map((message) => 'payload' in message && message.payload);
    };
    await device.ports.control?.shareText('one');
    await device.ports.control?.shareText('two');
    expect(await texts()).toEqual([{ text: 'one' }, { text: 'two' }]);
    expect(await texts()).toEqual([{ text: 'one' }, { text: 'two' }]);
  });
});
