/*
 * Checks over real HTTP and WebSocket connections what the device's server grants, what it
 * refuses, and what survives when pages or the device come and go. One device, one access and one
 * server in a new temporary folder are shared by the tests, so stored values and changed settings
 * carry over to later ones. Plain requests go through one helper, and pages are played by a socket
 * client. Where a restart or a damaged folder matters, a test starts a second device or server, or
 * reads a folder of its own.
 */
import { once } from 'node:events';
import { cp, mkdtemp, readFile, rename, rm, stat, writeFile } from 'node:fs/promises';
import { type IncomingHttpHeaders, request } from 'node:http';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { connectClient } from '../../../tests/support/client.ts';
import { localServer } from '../../../tests/support/localServer.ts';
import { startDevice } from '../../../tests/support/testDevice.ts';
import { signChallenge } from '../../ports/deviceProof.ts';
import type { EntryPayloads } from '../../ports/entries.ts';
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
  // Port 0 lets the system choose a free one, so tests must take the real number from server.port.
  server = await startServer({ device, access, pageFolder: join(folder, 'page'), port: 0 });
});

afterAll(async () => {
  // The server goes first, as it still uses the device, and the folder last, as the device may
  // still write to it.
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

/**
 * Resolves for any status, so refusals can be compared like other answers; only a broken
 * connection rejects. The path is sent as written, whereas a URL object would resolve dots before
 * the server saw them.
 */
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
  // A function, because the tables of it.each are built before beforeAll has started the server.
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
    // The row's headers come last, so a foreign host replaces the right one. The other rows keep
    // it, and are thus refused for the reason in their name.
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
      // Which refusal it is doesn't matter here, but nothing of a file may be in the body. The
      // path is passed along so that a failure names it.
      expect(status, path).toBeGreaterThanOrEqual(403);
      expect(body).toBe('');
    }
    // Files of the page are asked for without a key, so this path has to be stopped by itself.
    expect((await ask('/assets/..%2f..%2fpackage.json', { headers: { host: own() } })).status).toBe(404);
  });

  it.each([
    ['a wrong token', 'wrong', {}],
    ['a foreign origin', undefined, { origin: 'http://evil.example' }],
    ['a foreign host', undefined, { host: 'evil.example' }],
  ])('the socket refuses %s', async (_name, token, headers) => {
    // The table can't hold the right token, which doesn't exist yet when it is built. Undefined
    // stands for it, so those rows fail by their headers alone.
    await expect(connectClient(server.port, token ?? access.token, headers)).rejects.toThrow('403');
  });
});

describe('the door', () => {
  // Sets the two headers by which Access.isVisit recognises a page opened from elsewhere.
  const visit = (site: string, path = '/') =>
    ask(path, { headers: { 'sec-fetch-mode': 'navigate', 'sec-fetch-site': site } });

  const hand = (sent: unknown) =>
    ask('/headless', { method: 'POST', headers: { 'x-veyra-token': access.token }, sent: JSON.stringify(sent) });

  it('keeps what another program hands over until the app has done it, also over a restart', async () => {
    const text = { action: 'remember', text: 'The key is under the mat.' };
    expect((await hand(text)).status).toBe(202);
    // As after a power cut: nothing was closed.
    const copy = await mkdtemp(join(tmpdir(), 'veyra-'));
    // The first device is still running, so the copy has just what was on disk once the request
    // had been answered with 202.
    await cp(join(folder, 'state'), join(copy, 'state'), { recursive: true });
    const { entries } = (await startDevice(copy)).ports;
    const heard: EntryPayloads['headless'][] = [];
    // A page that closes before it has done anything, and the next one.
    for (const page of [1, 2]) {
      // Leaving without finishHeadless must keep the request, so the second listener hears it
      // again and the count grows from 1 to 2.
      const leave = entries?.on('headless', (request) => heard.push(request));
      await vi.waitFor(() => expect(heard).toHaveLength(page));
      leave?.();
    }
    expect(heard[1]).toMatchObject({ data: text });
    // The id from the first hearing still fits after the second, and finishing takes the request
    // out of the stored list.
    await entries?.finishHeadless(heard[0]?.id ?? '');
    expect(await readFile(join(copy, 'state/requests.json'), 'utf8')).toBe('[]');
  });

  it('says at once why a request can do nothing', async () => {
    const task = { action: 'createInferTask', taskId: 'job', modelPath: '/documents/models/m.gguf', prompt: 'Hi' };
    const done = '/documents/task-manager/completed';
    const { files } = device.ports;
    for (const path of ['/documents/models', done]) await files?.makeFolder(path);
    // The check only asks whether the model is a file, so any content will do. The folder itself
    // is refused further down for the same reason.
    await files?.writeText(task.modelPath, 'weights');
    // An existing result in "completed" blocks its task id whatever model it names, so "old" can't
    // be run again.
    await files?.writeText(`${done}/tasker_infer_task_old.json`, '{}');
    const refused: [object, string][] = [
      [['remember'], 'must be a JSON object'],
      [{ action: 'remember', text: 1 }, 'must be a JSON object'],
      [{ action: 'summarise', text: 'a' }, '"action" must be one of these: remember, createInferTask.'],
      [{ action: 'remember', text: ' ' }, '"text" is missing.'],
      [{ ...task, taskId: 'a,b' }, 'without commas'],
      [{ ...task, modelPath: '/documents/models/none.gguf' }, 'There is no model /documents/models/none.gguf.'],
      [{ ...task, modelPath: '/documents/models' }, 'There is no model'],
      [{ ...task, taskId: 'old' }, 'tasker_infer_task_old.json to run it again.'],
    ];
    for (const [sent, reason] of refused) {
      const { status, body } = await hand(sent);
      // Compared as a pair, so that a failure shows the reason given along with the status.
      expect([status, body]).toEqual([400, expect.stringContaining(reason)]);
    }
    // The unchanged task passes, which shows that the rows above failed by their one change.
    expect((await hand(task)).status).toBe(202);
    expect((await ask('/headless', { method: 'POST' })).body).toContain('x-veyra-token');
    expect((await ask('/headless')).body).toContain('POST');
  });

  it('gives the token for the key that opened the browser, once', async () => {
    const key = access.createOneTimeKey();
    const spend = (sent: string) => ask('/key', { method: 'POST', sent });
    // Changes the last five digits of the time at which the key ends: a time ending in 12345 would
    // end in 99999. The signature no longer fits. The failed try must not use up the real key,
    // which is spent next.
    expect((await spend(key.replace(/\d{5}\./, '99999.'))).status).toBe(403);
    expect((await spend(key)).body).toBe(access.token);
    expect((await spend(key)).status).toBe(403);
    // The faked time is used up by createOneTimeKey, which adds five minutes to it. The key has
    // therefore been over for 55 minutes when the server compares it with the real time.
    vi.spyOn(Date, 'now').mockReturnValueOnce(Date.now() - 3_600_000);
    expect((await spend(access.createOneTimeKey())).status).toBe(403);
  });

  it('gives no token for a signed challenge', async () => {
    const proof = (await ask('/phone?challenge=x')).body;
    // The proof is turned from hex into base64url, the form in which a key carries its signature.
    // What gives the text away is that it doesn't start with "once.", which redeemKey requires
    // besides a fitting signature.
    const sent = `device ${server.port} x.${Buffer.from(proof, 'hex').toString('base64url')}`;
    expect((await ask('/key', { method: 'POST', sent })).status).toBe(403);
  });

  it('refuses a key that does not end', async () => {
    const sending = request({ host: '127.0.0.1', port: server.port, path: '/key', method: 'POST' });
    // The request is never ended, so the answer must come while the body is still open. The server
    // may also cut the connection, and without a listener that error would fail the run.
    sending.on('error', () => {}).write('x'.repeat(2000));
    const [{ statusCode }] = await once(sending, 'response');
    expect(statusCode).toBe(403);
    sending.destroy();
  });

  it('never opens with an empty token, as a full disk may have left it', async () => {
    const other = await mkdtemp(join(tmpdir(), 'veyra-'));
    onTestFinished(() => rm(other, { recursive: true }));
    await writeFile(join(other, 'token'), '');
    const renewed = await Access.read(other, false);
    // 24 random bytes make 32 characters in base64url.
    expect(renewed.token).toMatch(/^[\w-]{32}$/);
    expect(renewed.isToken('')).toBe(false);
    // Reading again gives the same token, so the new one has replaced the empty file. The mask
    // below leaves only the permission bits: reading and writing for the owner, nothing for
    // others.
    expect((await Access.read(other, false)).token).toBe(renewed.token);
    expect((await stat(join(other, 'token'))).mode & 0o777).toBe(0o600);
  });

  it('proves itself for its own port, and never tells the token', async () => {
    const { body, headers } = await ask('/phone?challenge=abc');
    expect(headers['x-veyra-process']).toBe(String(process.pid));
    expect(body).toBe(await signChallenge(access.token, server.port, 'abc'));
    // The port is part of what is signed, so a proof can't be passed off as that of a server on
    // another port.
    expect(body).not.toBe(await signChallenge(access.token, server.port + 1, 'abc'));
  });

  it('asks whoever comes from another site first', async () => {
    for (const site of ['cross-site', 'same-site']) {
      // Other spellings of the start page must not get round the question: %69 is an "i", and the
      // fourth path becomes /index.html once it is decoded and resolved. The query has to survive
      // the redirect.
      for (const path of ['/', '/index.html', '/%69ndex.html', '/x%2f..%2findex.html', '/INDEX.HTML']) {
        const { status, headers } = await visit(site, `${path}?shared-text=a`);
        expect([status, headers.location]).toEqual([302, '/visit?shared-text=a']);
      }
    }
    // A link in a mail program has no site, and neither has the system's share menu.
    expect((await visit('none', '/?shared-text=a')).headers.location).toBe('/visit?shared-text=a');
    // Without a site, only a text in the address makes it a visit, and "shared" isn't the name of
    // one. From the page's own origin, even a text asks nothing.
    expect((await visit('none', '/?shared=a')).status).not.toBe(302);
    expect((await visit('same-origin', '/?shared-text=a')).status).not.toBe(302);
    expect((await visit('none')).status).not.toBe(302);
    expect((await visit('same-origin')).status).not.toBe(302);
  });

  it('lets the page load pictures without encryption only from servers in the settings', async () => {
    // Set while the server is running, so the policy has to follow the current settings. Of the
    // address only the origin remains: the path goes, and so does port 80, the default for http.
    device.context.config.services.VEYRA_API_URL = 'http://hub.test:80/api';
    const [, pictures] = /img-src ([^;]*)/.exec(String((await ask('/')).headers['content-security-policy'])) ?? [];
    expect(pictures).toBe("'self' data: blob: https: http://hub.test");
  });

  it('lives on when sockets break off before they are refused', async () => {
    const head = `GET /phone HTTP/1.1\r\nHost: localhost:${server.port}\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`;
    await Promise.all(
      Array.from(
        { length: 200 },
        () =>
          new Promise<void>((resolve) => {
            // Resets the connection as soon as the request is written, so the server's refusal may
            // meet a dead socket. The close event follows with or without an error, so each
            // promise resolves.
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
    // Listens before sending, so that the close can't be missed. Its first value is the status,
    // and 1007 is what serveCalls uses for messages it can't read.
    const closed = once(client.socket, 'close');
    client.socket.send(data);
    expect((await closed)[0]).toBe(1007);
    const next = await connectClient(server.port, access.token);
    // A failed call is answered as a failure and leaves the connection open, as the next call
    // shows.
    await expect(next.call('documents.received', 'a', [5])).rejects.toThrow();
    expect(await next.call('store.get', 'a')).toBeNull();
    next.close();
  });

  it('lets the first page save what it holds before a second one begins', async () => {
    // Two calls in a row show that the old page has time for more than one round trip. The second
    // page's calls are served only once the first socket has closed or its time is over.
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
    // The values wrap at 256, so the bytes run from 0 to 255 over and over and cover every value.
    const bytes = new Uint8Array(300_000).map((_, index) => index);
    await client.call('files.writeBytes', '/documents/a.bin', bytes);
    expect(await client.call('files.readBytes', '/documents/a.bin')).toEqual(bytes);
    const fractions: number[] = [];
    await client.call('files.copy', '/documents/a.bin', '/documents/b.bin', (fraction: number) =>
      fractions.push(fraction),
    );
    // The last progress has to arrive before the call's own answer, or it would be missing here.
    expect(fractions.at(-1)).toBe(1);
    await expect(client.call('files.readText', '/documents/none')).rejects.toThrow('none does not exist');
    // Each object inherits a constructor, so operationOf has to turn the name away explicitly.
    await expect(client.call('files.constructor')).rejects.toThrow('has no');
    // Plain JSON would turn undefined in a list into null.
    await expect(client.call('database.execute', 'SELECT ?, 1', [undefined])).resolves.toBeTruthy();
    client.close();
  });

  it('takes no more from a stream than a busy page reads', async () => {
    let sent = 0;
    const endless = await localServer((_request, response) => {
      // Writes 1 MiB at a time until the response's buffer is full, and goes on when it drains.
      // The count thus grows only as fast as the device takes data in.
      const write = () => {
        do sent += 1 << 20;
        while (response.write(Buffer.alloc(1 << 20, 'a')));
      };
      response.on('drain', write);
      write();
    });
    const client = await connectClient(server.port, access.token);
    await client.call('http.stream', { url: endless.url });
    // The page stops reading but stays connected, so data piles up on the device's side until it
    // stops taking more.
    client.socket.pause();
    await vi.waitFor(
      () => {
        // The buffers on the way have to fill first, so this is tried again until nothing has been
        // added for 300 ms.
        const before = sent;
        return wait(300).then(() => expect(sent).toBe(before));
      },
      { timeout: 5000 },
    );
    // A paused socket wouldn't read the other side's part of a closing handshake, so it is cut
    // off.
    client.socket.terminate();
  });

  // The time is the point, and others may need the machine just then.
  it('answers 1,000 calls in order, and one in under a millisecond', { retry: 5 }, async () => {
    const client = await connectClient(server.port, access.token);
    const order: number[] = [];
    await Promise.all(
      Array.from({ length: 1000 }, (_, index) => client.call('store.get', `${index}`).then(() => order.push(index))),
    );
    // The numbers were added as the answers came in. The sort needs a comparison, since it would
    // otherwise order them as texts, with 10 before 2.
    expect(order).toEqual([...order].sort((a, b) => a - b));
    const times: number[] = [];
    for (let index = 0; index < 200; index++) {
      const started = performance.now();
      await client.call('store.get', 'a');
      times.push(performance.now() - started);
    }
    // The median of 200 times, so that a few slow calls don't decide the result.
    const median = times.sort((a, b) => a - b)[100] ?? Infinity;
    console.log(`A call and its answer: ${median.toFixed(3)} ms at the median`);
    expect(median).toBeLessThan(1);
    client.close();
  });

  it('greets an open page in another way only after a return to a backup', async () => {
    const greeting = async () => {
      const again = await startServer({ device, access, pageFolder: join(folder, 'page'), port: 0 });
      // The token travels as a subprotocol, because a page in a browser can't set headers for a
      // WebSocket.
      const socket = new WebSocket(`ws://127.0.0.1:${again.port}/phone`, ['veyra', access.token]);
      const [text] = await once(socket, 'message');
      await again.close();
      return String(text);
    };
    const before = await greeting();
    // Each greeting comes from a newly started server on another port, so neither a restart nor
    // the port may change it.
    expect(await greeting()).toBe(before);
    // Copying and renaming leaves the same bytes in another file, much as putting back a backup
    // would. The greeting must differ although the content is equal.
    await cp(join(folder, 'store.key'), join(folder, 'copy'));
    await rename(join(folder, 'copy'), join(folder, 'store.key'));
    expect(await greeting()).not.toBe(before);
  });

  it('gives what a page took in but never heard to the next one', async () => {
    const texts = async () => {
      const client = await connectClient(server.port, access.token);
      client.listen('entries', 'shared');
      // Calls start in the order sent, so the answer to this one comes after the device has dealt
      // with the listening, and the waiting texts have arrived by then.
      await client.call('store.get', 'a');
      return client.others.map((message) => 'payload' in message && message.payload);
    };
    // Nobody is listening yet, so the texts must be kept for the first page that does.
    await device.ports.control?.shareText('one');
    await device.ports.control?.shareText('two');
    expect(await texts()).toEqual([{ text: 'one' }, { text: 'two' }]);
    // The first client never confirmed the texts. When the second connection replaces it,
    // serveCalls hands them back starting with the newest, and they still have to arrive in their
    // old order.
    expect(await texts()).toEqual([{ text: 'one' }, { text: 'two' }]);
  });
});
