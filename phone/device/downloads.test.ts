/*
 * Tests downloads against small local servers that break off, refuse, change their file or ignore
 * ranges. Each test starts a device and makes a downloads port with its own pauses, whose events
 * are collected as strings. The file server notes which range was asked for and where its answer
 * began, so a test can check both the bytes that arrived and the requests that brought them. Tests
 * change the server's settings during a download to play a server that recovers or publishes a new
 * version.
 */
import { createHash } from 'node:crypto';
import { mkdtemp, readdir, readFile, rm, utimes } from 'node:fs/promises';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it, onTestFinished } from 'vitest';
import { localServer } from '../../tests/support/localServer.ts';
import { startDevice } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { createDownloads } from './downloads.ts';

/**
 * The number of pauses matters as well as their length: tests below derive the expected number of
 * requests from it.
 */
const QUICK = [1, 1, 1, 1];
/**
 * Shared by all tests, so a second begin in the same test meets what the first one left under this
 * id.
 */
const ID = 'DLMGR_APPS_Chess';

/** A device of its own, whose downloads lose no time between tries. */
async function start(dataFolder?: string, pauses = QUICK) {
  const folder = dataFolder ?? (await mkdtemp(join(tmpdir(), 'veyra-')));
  const device = await startDevice(folder);
  // Made anew because the pauses can be set only here. It works on the device's context and
  // folder, so a later start on the same folder finds its downloads.
  const downloads = await createDownloads(device.context, phone.notices, pauses);
  // Keeps the order of arrival, so a test can compare the whole history and notice an event that
  // came twice.
  const events: string[] = [];
  downloads.on('begin', ({ expectedBytes }) => events.push(`begin ${expectedBytes}`));
  downloads.on('done', () => events.push('done'));
  downloads.on('error', ({ errorCode, error }) => events.push(`error ${errorCode} ${error}`));
  onTestFinished(() => device.close());
  // A folder that is passed in was made by an earlier start of the same test, which also removes
  // it.
  if (!dataFolder) onTestFinished(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));
  const begin = async (url: string, destination = '/documents/chess.zip') => {
    await downloads.create({ id: ID, url, destination, allowedOverRoaming: true, allowedOverMetered: true });
    await downloads.start(ID);
  };
  // Settled means any state but DOWNLOADING, so also PAUSED, and an empty list counts as well.
  // Tests have to check for success themselves.
  const settled = () =>
    expect.poll(async () => (await downloads.list())[0]?.state ?? 'gone', { timeout: 5000 }).not.toBe('DOWNLOADING');
  return { device, downloads, events, begin, settled, folder, file: join(folder, 'roots/documents/chess.zip') };
}

/** A server of one file that knows ranges, and misbehaves as told. */
function fileServer(settings: {
  data: Buffer;
  etag?: string;
  /** Breaks off after so many bytes of each answer. */
  cutAfter?: number;
  /**
   * Answers 200 with the whole file even when a range was asked for.
   */
  ignoresRanges?: boolean;
  /**
   * Serves the range although the client's mark belongs to an older file.
   */
  ignoresIfRange?: boolean;
}) {
  const asked: string[] = [];
  const answer = (request: IncomingMessage, response: ServerResponse) => {
    // Read anew for each request, because tests change the settings between two answers.
    const { data, etag, cutAfter, ignoresRanges, ignoresIfRange } = settings;
    const range = /bytes=(\d+)-/.exec(request.headers.range ?? '');
    // Without an etag here and without the header there, both sides are undefined and count as the
    // same, so a bare range is served.
    const isSame = ignoresIfRange || request.headers['if-range'] === etag;
    // With 300,000 bytes, bytes=100000- and a matching mark, from is 100,000, and the answer is a
    // 206 of 200,000 bytes. A 0 stands for the whole file.
    const from = range && isSame && !ignoresRanges ? Number(range[1]) : 0;
    asked.push(`${request.headers.range ?? 'all'} -> ${from}`);
    // The length promises all remaining bytes even if the answer will be cut, so the client can
    // tell that some are missing.
    response.writeHead(from ? 206 : 200, {
      'content-length': data.length - from,
      ...(etag && { etag }),
      ...(from && { 'content-range': `bytes ${from}-${data.length - 1}/${data.length}` }),
    });
    // The connection is destroyed 5 ms after the write, which gives the bytes time to arrive.
    // Without the pause they could be lost with the connection, and the expected offsets would
    // vary.
    if (cutAfter === undefined) response.end(data.subarray(from));
    else response.write(data.subarray(from, from + cutAfter), () => setTimeout(() => response.destroy(), 5));
  };
  return { answer, asked, settings };
}

/**
 * Reproducible bytes that don't repeat, so a piece at the wrong offset shows. 1000 bytes take 32
 * digests of 32 bytes, 1024 in all, cut to length. Another seed gives another version of the file.
 */
const bytes = (length: number, seed = 'a') =>
  Buffer.concat(Array.from({ length: Math.ceil(length / 32) }, (_, i) => sha(seed + i))).subarray(0, length);
const sha = (text: string) => createHash('sha256').update(text).digest();

describe('a download', () => {
  it('arrives over a connection that breaks again and again', async () => {
    // 500,000 bytes at 100,000 per answer take five connections, four of which break before the
    // end.
    const { answer, asked, settings } = fileServer({ data: bytes(500_000), etag: '"1"', cutAfter: 100_000 });
    const { url } = await localServer(answer);
    const { begin, downloads, events, settled, file } = await start();
    await begin(url);
    // Resuming a download that already runs must not start a second run. The single begin below
    // and the unbroken sequence of ranges show that.
    await downloads.resume(ID);
    await settled();
    expect(settings.data.equals(await readFile(file))).toBe(true);
    expect(asked.slice(0, 3)).toEqual(['all -> 0', 'bytes=100000- -> 100000', 'bytes=200000- -> 200000']);
    expect(await downloads.list()).toEqual([{ id: ID, state: 'DONE', bytesDownloaded: 500_000, bytesTotal: 500_000 }]);
    expect(events).toEqual(['begin 500000', 'done']);
    // Forgets the download but leaves the finished file where it is.
    await downloads.release(ID);
    expect(await downloads.list()).toEqual([]);
    expect(settings.data.equals(await readFile(file))).toBe(true);
  });

  it.each([
    ['changes the file', {}],
    ['changes the file and looks at the range alone', { ignoresIfRange: true }],
    ['ignores ranges', { ignoresRanges: true }],
    ['has no mark for its file', { etag: undefined }],
  ])('never mixes two versions when the server %s', async (_name, manners) => {
    // The manners come after the etag, so that an undefined one replaces it. cutAfter comes last,
    // so the first answer breaks off in each case.
    const { answer, settings } = fileServer({ data: bytes(300_000), etag: '"1"', ...manners, cutAfter: 100_000 });
    const { url } = await localServer((request, response) => {
      answer(request, response);
      // The first answer has already taken its data from the settings and is still version a. From
      // then on the server has version b, unbroken, with a new mark if it had one before;
      // Object.assign skips the undefined that is left otherwise.
      Object.assign(settings, { data: bytes(300_000, 'b'), cutAfter: undefined }, settings.etag && { etag: '"2"' });
    });
    const { begin, settled, file } = await start();
    await begin(url);
    await settled();
    // 100,000 bytes of a followed by the rest of b would have the right length, so only the
    // content can tell.
    expect(bytes(300_000, 'b').equals(await readFile(file))).toBe(true);
  });

  it('pauses when the server stays away, tells it once, and goes on by itself', async () => {
    const { answer, asked, settings } = fileServer({ data: bytes(300_000), etag: '"1"', cutAfter: 100_000 });
    let refusals = 0;
    const { url } = await localServer((request, response) => {
      // Only answer adds to asked, so its length stays 1 after the first, broken answer. All later
      // requests are refused until the test adds an entry itself.
      if (asked.length !== 1) return answer(request, response);
      refusals++;
      response.writeHead(503).end();
    });
    const { begin, downloads, events, settled, file } = await start();
    await begin(url);
    await settled();
    expect(await downloads.list()).toMatchObject([{ state: 'PAUSED', bytesDownloaded: 100_000, bytesTotal: 300_000 }]);
    // More than 12 refusals, that is three rounds of the four pauses, although nobody called
    // resume: a paused download keeps trying.
    await expect.poll(() => refusals, { timeout: 5000 }).toBeGreaterThan(3 * QUICK.length);
    // All those refusals led to a single error event.
    expect(events).toEqual(['begin 300000', 'error 0 The server answered 503 Service Unavailable']);
    // The added entry ends the refusals. No await separates it from the next line, so no request
    // can meet a server that answers again but still cuts.
    asked.push('back again');
    settings.cutAfter = undefined;
    await expect.poll(() => events.at(-1), { timeout: 5000 }).toBe('done');
    // The bytes from before the pause were kept, and only the rest is fetched.
    expect(asked.at(-1)).toBe('bytes=100000- -> 100000');
    expect(settings.data.equals(await readFile(file))).toBe(true);
  });

  it('that waits for its next try goes on at once when told to', async () => {
    const { answer, asked, settings } = fileServer({ data: bytes(300_000), etag: '"1"', cutAfter: 100_000 });
    const { url } = await localServer((request, response) => {
      if (asked.length === 1) response.writeHead(503).end();
      else answer(request, response);
    });
    // The third pause lasts ten minutes, far longer than the polls wait, so the download can only
    // finish in time if resume ends the pause.
    const { begin, downloads, events, file } = await start(undefined, [1, 1, 600_000]);
    await begin(url);
    // The two events are the begin and the error that reports the refusals.
    await expect.poll(() => events.length, { timeout: 5000 }).toBe(2);
    asked.push('back again');
    settings.cutAfter = undefined;
    // Two calls at once must not lead to two runs that write to the same file.
    await Promise.all([downloads.resume(ID), downloads.resume(ID)]);
    await expect.poll(() => events.at(-1), { timeout: 5000 }).toBe('done');
    expect(settings.data.equals(await readFile(file))).toBe(true);
  });

  it('is dropped when refused or never whole, and can start afresh at once', async () => {
    let answers = 0;
    // Has no etag, so there is no mark by which a later try could go on. Each one gets 400 of the
    // 1000 bytes and no further.
    const { answer } = fileServer({ data: bytes(1000), cutAfter: 400 });
    const { url } = await localServer((request, response) => {
      answers++;
      if (request.url === '/gone') response.writeHead(404).end('no such file');
      else if (request.url === '/short') answer(request, response);
      else response.end('fine');
    });
    const { begin, downloads, events, folder, file } = await start();
    // Begins again from within the error event, so the dropped download must have given up its id
    // by then. The listener in start was added first: events has one entry at the first error,
    // which leads to /short, and more at the second, which leads to the good address.
    downloads.on('error', () => begin(events.length === 1 ? `${url}/short` : url));
    await begin(`${url}/gone`);
    await expect.poll(() => events.at(-1), { timeout: 5000 }).toBe('done');
    expect(events.filter((event) => event.startsWith('error'))).toEqual([
      'error 404 The server answered 404 Not Found',
      'error 0 The server sends only a part of the file',
    ]);
    // One answer for /gone, four for /short and one for the good address, six in all. A 404 is
    // thus not tried again.
    expect(answers).toBe(1 + QUICK.length + 1);
    expect(await readFile(file, 'utf8')).toBe('fine');
    expect(await readdir(join(folder, 'downloads'))).toEqual([]);
  });

  it('keeps what it has when there is no space, or no folder to put it in', async () => {
    const { url } = await localServer((request, response) => {
      // Announces about 4.5 petabytes and sends six bytes, so the lack of space has to be noticed
      // from the announced length.
      if (request.url === '/huge') response.writeHead(200, { 'content-length': 2 ** 52 }).write('begins');
      else response.end('small');
    });
    const { begin, device, downloads, events, settled } = await start();
    await begin(`${url}/huge`);
    await expect.poll(() => events.at(-1), { timeout: 5000 }).toBe('error 0 No space left');
    // Takes over the id of the download that found no space, with a new address and destination.
    await begin(url, '/documents/later/file');
    await expect.poll(() => events.at(-1), { timeout: 5000 }).toBe('error 0 later does not exist');
    // The 5 bytes are the whole of small: everything was fetched, and only the folder to move it
    // to is missing.
    expect(await downloads.list()).toMatchObject([{ state: 'PAUSED', bytesDownloaded: 5 }]);
    await device.ports.files?.makeFolder('/documents/later');
    await downloads.resume(ID);
    await settled();
    expect(await device.ports.files?.readText('/documents/later/file')).toBe('small');
  });

  it('is not fetched again when its whole file could not be moved', async () => {
    const { answer, asked } = fileServer({ data: bytes(1000), etag: '"1"' });
    const { url } = await localServer(answer);
    const { begin, device, downloads, events, file } = await start();
    // Puts a folder with something in it where the file should go, so that the move fails after a
    // complete fetch.
    await device.ports.files?.makeFolder('/documents/chess.zip/in the way');
    await begin(url);
    await expect.poll(() => events.at(-1)).toMatch(/^error 0 /);
    await device.ports.files?.delete('/documents/chess.zip');
    await downloads.resume(ID);
    await expect.poll(() => events.at(-1)).toBe('done');
    expect(await readFile(file)).toEqual(bytes(1000));
    // A single request in all: resume repeated only the move.
    expect(asked).toEqual(['all -> 0']);
  });

  it('goes on when an earlier one of its name is released', async () => {
    const { url } = await localServer((_request, response) => {
      response.writeHead(200, { 'content-length': 8 }).write('half');
      // Keeps the way to finish the open response for the test to call. The variable is declared
      // further down, but this runs only on a request, when it already exists.
      answer = () => response.end('half');
    });
    let answer = () => {};
    const { begin, downloads, events, file } = await start();
    await begin(url);
    await expect.poll(() => events, { timeout: 5000 }).toEqual(['begin 8']);
    // Releases the download in the middle of its transfer. It must still arrive, so release can't
    // cancel anything.
    await downloads.release(ID);
    answer();
    await expect.poll(() => events.at(-1), { timeout: 5000 }).toBe('done');
    expect(await readFile(file, 'utf8')).toBe('halfhalf');
  });

  it('leaves nothing behind when stopped', async () => {
    const { answer } = fileServer({ data: bytes(100_000), cutAfter: undefined });
    const { url } = await localServer((request, response) => {
      // Announces 100 bytes, sends four and stays open, so the download is still under way when it
      // is stopped.
      response.writeHead(200, { 'content-length': 100 }).write('half');
      if (request.url === '/x') answer(request, response);
    });
    const { begin, downloads, events, folder } = await start();
    await begin(url);
    await expect.poll(() => events, { timeout: 5000 }).toEqual(['begin 100']);
    await downloads.stop(ID);
    expect(await downloads.list()).toEqual([]);
    // Unlike release, stop also removes the part that was already fetched.
    expect(await readdir(join(folder, 'downloads'))).toEqual([]);
    expect(await readdir(join(folder, 'roots/documents'))).toEqual([]);
    // Stopping is no failure, so no error event follows.
    expect(events).toEqual(['begin 100']);
  });

  it('never leads outside the app or to the phone itself', async () => {
    const { begin, device, events } = await start();
    // A bad destination rejects the call itself, while the address below is refused later, through
    // an error event.
    await expect(begin('http://localhost/', '/documents/../../store.key')).rejects.toThrow('outside');
    // Makes 4747 one of the device's own ports. The message in the event shows that the refusal
    // came from this entry and not from a failed connection.
    device.context.ownPorts.add(4747);
    await begin('http://localhost:4747/');
    await expect.poll(() => events, { timeout: 5000 }).toEqual(['error 0 localhost:4747 is this computer itself']);
  });
});

describe('after a restart', () => {
  it('goes on where it was, also when the device was killed between its last two steps', async () => {
    const { answer, asked, settings } = fileServer({ data: bytes(300_000), etag: '"1"' });
    const { url } = await localServer((request, response) => {
      if (asked.length) answer(request, response);
      else {
        // The entry sends all later requests to answer. This first response is written by hand and
        // left open after 100,000 bytes, so the close meets a running download.
        asked.push('first');
        response.writeHead(200, { 'content-length': 300_000, etag: '"1"' }).write(settings.data.subarray(0, 100_000));
      }
    });
    const first = await start();
    await first.begin(url);
    // Closing before all 100,000 bytes are counted would leave a smaller part, and the range
    // expected below would differ.
    await expect.poll(async () => (await first.downloads.list())[0]?.bytesDownloaded, { timeout: 5000 }).toBe(100_000);
    await first.device.close();

    const second = await start(first.folder);
    // After a restart the download is known but waits: it goes on only when resumed.
    expect(await second.downloads.list()).toMatchObject([{ state: 'PAUSED', bytesDownloaded: 100_000 }]);
    await second.downloads.resume(ID);
    await second.settled();
    expect(asked).toEqual(['first', 'bytes=100000- -> 100000']);
    expect(settings.data.equals(await readFile(second.file))).toBe(true);
    await second.device.close();

    const third = await start(first.folder);
    expect(await third.downloads.list()).toMatchObject([{ state: 'DONE', bytesDownloaded: 300_000 }]);
    // A finished download is remembered as such, and resuming it must not fetch or report anything
    // again.
    await third.downloads.resume(ID);
    expect(third.events).toEqual([]);
  });

  it('of the machine, fetches again what may not have reached the disk', async () => {
    const { url } = await localServer((_request, response) => {
      response.writeHead(200, { 'content-length': 300_000, etag: '"1"' }).write(bytes(100_000));
    });
    const first = await start();
    await first.begin(url);
    await expect.poll(async () => (await first.downloads.list())[0]?.bytesDownloaded, { timeout: 5000 }).toBe(100_000);
    await first.device.close();
    const [part = ''] = await readdir(join(first.folder, 'downloads'));
    // Dates the part back to 1970, as if it had been written before the machine last started. Such
    // bytes may have been counted without reaching the disk, so the next device counts 0 instead
    // of 100,000.
    await utimes(join(first.folder, 'downloads', part), new Date(0), new Date(0));
    const second = await start(first.folder);
    expect(await second.downloads.list()).toMatchObject([{ state: 'PAUSED', bytesDownloaded: 0 }]);
  });

  it('of the machine, keeps a whole file that was not moved yet', async () => {
    const { answer } = fileServer({ data: bytes(1000), etag: '"1"' });
    const { url } = await localServer(answer);
    const first = await start();
    // Blocks the move, so that a whole file stays behind in the downloads folder.
    await first.device.ports.files?.makeFolder('/documents/chess.zip/in the way');
    await first.begin(url);
    await expect.poll(() => first.events.at(-1), { timeout: 5000 }).toMatch(/^error 0 /);
    await first.device.ports.files?.delete('/documents/chess.zip');
    await first.device.close();
    const [part = ''] = await readdir(join(first.folder, 'downloads'));
    // The same old date as in the test above, but on a part that is complete. Resuming must still
    // end with the whole content at the destination.
    await utimes(join(first.folder, 'downloads', part), new Date(0), new Date(0));
    const second = await start(first.folder);
    await second.downloads.resume(ID);
    await second.settled();
    expect(await readFile(second.file)).toEqual(bytes(1000));
  });
});
