/*
 * Checks `addressOfStore` over real HTTP: the tests fill temporary folders, start a server on a
 * free port and compare status and body as one string. No server is closed here, which doesn't
 * keep the process alive because `addressOfStore` unrefs them. A web address starts no server.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { addressOfStore } from './storeFolder.ts';

/** As it is: `fetch` would make the path plain, and set the host itself. */
const ask = (base: string, path: string, headers: Record<string, string> = {}) =>
  new Promise<string>((resolve, reject) => {
    const { hostname, port } = new URL(base);
    get({ hostname, port, path, headers }, async (response) => {
      // The space stays when the body is empty, so a bare refusal reads "404 ".
      let text = `${response.statusCode} `;
      for await (const part of response) text += part;
      resolve(text);
    }).on('error', reject);
  });

it('serves a store folder, and nothing beside it', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  onTestFinished(() => rm(folder, { recursive: true, force: true }));
  await mkdir(join(folder, 'store/models'), { recursive: true });
  await writeFile(join(folder, 'store/models/a b.gguf'), 'a model');
  await writeFile(join(folder, 'secret'), 'secret');
  const base = await addressOfStore(join(folder, 'store'), 0);
  expect(await ask(base, '/models/a%20b.gguf')).toBe('200 a model');
  // Skips bytes 0 and 1, "a ", which leaves "model".
  expect(await ask(base, '/models/a%20b.gguf', { range: 'bytes=2-' })).toBe('206 model');
  // `%2f` doesn't split the path for the URL parser, so decoding yields "/../secret". `normalize`
  // turns that into "/secret", which is then missing inside `store`.
  expect(await ask(base, '/%2e%2e%2fsecret')).toBe('404 ');
  expect(await ask(base, '/models/a%20b.gguf', { host: 'elsewhere.example' })).toBe('403 ');
});

it("finds a folder in the user's home, and says when there is none", async () => {
  const home = await mkdtemp(join(tmpdir(), 'veyra-'));
  // On POSIX systems `homedir` reads HOME, so `~` leads to this folder.
  vi.stubEnv('HOME', home);
  const warning = vi.spyOn(console, 'warn').mockReturnValue();
  onTestFinished(async () => {
    vi.unstubAllEnvs();
    await rm(home, { recursive: true });
  });
  const base = await addressOfStore('~/store', 0);
  expect(warning).toHaveBeenCalledWith(expect.stringContaining(`${home}/store isn't there.`));
  // The disk is mounted later.
  await mkdir(join(home, 'store'));
  // The path is joined anew for each request, so the running server finds the file without a
  // restart.
  await writeFile(join(home, 'store/a'), 'a model');
  expect(await ask(base, '/a')).toBe('200 a model');
});

it('takes the address of a server as it is', async () => {
  expect(await addressOfStore('https://example.org/veyra/', 0)).toBe('https://example.org/veyra');
});
