import { mkdtemp, rm } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { connectClient } from '../../../tests/support/client.ts';
import { startDevice } from '../../../tests/support/testDevice.ts';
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
  access = Access.read(folder, false);
  server = await startServer({ device, access, pageFolder: join(folder, 'page'), port: 0 });
});

afterAll(async () => {
  await server.close();
  await device.close();
  await rm(folder, { recursive: true });
});

function get(path: string, headers: Record<string, string> = {}): Promise<{ status: number; body: string }> {
  return new Promise((resolve, reject) => {
    request({ host: '127.0.0.1', port: server.port, path, headers }, (response) => {
      let body = '';
      response.on('data', (part) => {
        body += part;
      });
      response.on('end', () => resolve({ status: response.statusCode ?? 0, body }));
    })
      .on('error', reject)
      .end();
  });
}

describe('strangers get nothing', () => {
  const own = () => `127.0.0.1:${server.port}`;

  it.each([
    ['a foreign host', '/config.js', { host: 'evil.example' }, 403],
    ['a foreign origin', '/config.js', { origin: 'http://evil.example' }, 403],
    ['another port of this machine', '/config.js', { origin: 'http://localhost:1' }, 403],
    ['a wrong token', '/phone', { 'x-veyra-token': 'wrong' }, 403],
    ['an upload without a token', '/upload?name=a', {}, 403],
    ['a file without its key', '/files/wrong/documents/a', {}, 403],
  ])('%s', async (_name, path, headers, status) => {
    expect((await get(path, { host: own(), ...headers })).status).toBe(status);
  });

  it('paths outside the roots', async () => {
    const base = `/files/${access.fileKey}`;
    for (const path of [
      '/documents/..%2f..%2ftoken',
      '/etc/passwd',
      '/documents/%2e%2e/%2e%2e/token',
      '/shared/..%2ftoken',
    ]) {
      const { status, body } = await get(base + path, { host: own() });
      expect(status, path).toBeGreaterThanOrEqual(403);
      expect(body).toBe('');
    }
    expect((await get('/assets/..%2f..%2fpackage.json', { host: own() })).status).toBe(404);
  });

  it.each([
    ['a wrong token', 'wrong', {}],
    ['a foreign origin', undefined, { origin: 'http://evil.example' }],
    ['a foreign host', undefined, { host: 'evil.example' }],
  ])('the socket refuses %s', async (_name, token, headers) => {
    await expect(connectClient(server.port, token ?? access.token, headers)).rejects.toThrow('403');
  });
});

describe('the socket', () => {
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

  it('gives way to a second page', async () => {
    const first = await connectClient(server.port, access.token);
    const second = await connectClient(server.port, access.token);
    expect(await second.call('store.get', 'a')).toBe(null);
    expect(first.others).toEqual([{ kind: 'replaced' }]);
    second.close();
  });
});
