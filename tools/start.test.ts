import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, cp, mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, it, onTestFinished, vi } from 'vitest';
import { localServer } from '../tests/support/localServer.ts';

/** The tools in a folder of their own, where nothing is installed or built. */
async function copyOfTools(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await cp('tools', join(folder, 'tools'), { recursive: true });
  await cp('package-lock.json', join(folder, 'package-lock.json'));
  await mkdir(join(folder, 'dist/running'), { recursive: true });
  return folder;
}
const load = (folder: string, name: string) => import(pathToFileURL(join(folder, `tools/${name}.mjs`)).href);

it.each([
  ['20.19.4', undefined],
  ['22.12.0', undefined],
  ['24.1.0', undefined],
  ['20.19.3', 'Veyra needs Node.js 24; this is 20.19.3.'],
  ['21.7.3', 'Veyra needs Node.js 24; this is 21.7.3.'],
  ['22.8.0', 'Veyra needs Node.js 24; this is 22.8.0.'],
])('with Node.js %s: %s', async (version, reason) => {
  const { whyNotHere } = await load('.', 'install');
  expect(whyNotHere(version, '/home/veyra-main (1)/')).toBe(reason);
});

it('names a folder in which it could not be built', async () => {
  const { whyNotCompiled, whyNotHere } = await load('.', 'install');
  expect(whyNotHere('24.1.0', '/home/c#/veyra/')).toContain('"#" in its path. Rename it: /home/c#/veyra/');
  expect(whyNotHere('24.1.0', '/home/100% mine/veyra/')).toContain('"%" in its path');
  expect(whyNotHere('24.1.0', '/home/100%deutsch/veyra/')).toContain('"%" in its path');
  expect(whyNotHere('24.1.0', '/home/my%20veyra/')).toBeUndefined();
  const errors = 'gyp ERR! stack Error: `make` failed with exit code: 2';
  expect(whyNotCompiled(errors, '/home/veyra-main (1)/')).toEqual([expect.stringContaining('"(" in its path')]);
  expect(whyNotCompiled(errors, '/home/my veyra/')).toEqual([]);
});

it.each([
  ['without', false],
  ['with', true],
])('installs %s the packages for tests, as it was before', async (_, hasTests) => {
  const folder = await copyOfTools();
  await mkdir(join(folder, hasTests ? 'node_modules/vitest' : 'node_modules'), { recursive: true });
  const npm = join(folder, 'npm-cli.js');
  await writeFile(npm, "require('fs').writeFileSync('asked', String(process.argv)); process.exit()");
  vi.stubEnv('npm_execpath', npm);
  onTestFinished(() => void vi.unstubAllEnvs());
  const { install } = await load(folder, 'install');
  await install();
  const asked = await readFile(join(folder, 'asked'), 'utf8');
  expect(asked).toContain(',ci,');
  expect(asked.includes('--omit=dev')).toBe(!hasTests);
});

it('builds anew what was built while the clock ran ahead', async () => {
  const folder = await copyOfTools();
  const built = join(folder, 'dist/.built');
  await writeFile(built, '');
  const { builtAt, isBuilt } = await load(folder, 'build');
  expect([builtAt() > 0, isBuilt()]).toEqual([true, true]);
  await utimes(built, Date.now() / 1000, Date.now() / 1000 + 86_400);
  expect([builtAt(), isBuilt()]).toEqual([0, false]);
});

it('names only a living Veyra of this folder as the one to end', async () => {
  const folder = await copyOfTools();
  const running = join(folder, 'dist/running');
  const { earlierVersion } = await load(folder, 'earlierVersion');
  const alive = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)']);
  onTestFinished(() => void alive.kill());
  const dead = spawn(process.execPath, ['-e', '']);
  await once(dead, 'exit');
  let answering: number | undefined = alive.pid;
  const { url } = await localServer((_request, response) => {
    if (answering) response.setHeader('x-veyra-process', answering);
    response.end();
  });
  const { port } = new URL(url);
  const mark = (pid?: number) => writeFile(join(running, `${port}-${pid}`), String(pid));

  // Another Veyra answers at the port of one that has crashed.
  await mark(dead.pid);
  expect([await earlierVersion(), await readdir(running)]).toEqual([undefined, []]);
  // Its number was given to another program.
  await mark(process.pid);
  expect(await earlierVersion()).toBeUndefined();
  await mark(alive.pid);
  expect(await earlierVersion()).toBe(alive.pid);
  // Older versions don't say who they are.
  answering = undefined;
  expect(await earlierVersion()).toBe(alive.pid);
  // What can't be read is left alone.
  await rm(running, { recursive: true });
  await mkdir(join(running, '4747'), { recursive: true });
  await chmod(running, 0);
  expect(await earlierVersion()).toBeUndefined();
  await chmod(running, 0o755);
});
