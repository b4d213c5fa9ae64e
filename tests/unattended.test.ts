import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Database } from '../app/services/database/Database.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { installMemoryModels } from './support/memoryModels.ts';
import { RemotePhone } from './support/RemotePhone.ts';

it('goes on when nobody reads its output any more, and when its terminal is closed', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
  const options = ['--no-open', '--port', '0', '--data', folder];
  const device = spawn(process.execPath, ['dist/device/main.js', ...options], { stdio: ['ignore', 'pipe', 'pipe'] });
  onTestFinished(async () => {
    device.kill('SIGKILL');
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  const [line] = await once(createInterface(device.stdout), 'line');
  const { origin } = new URL(String(line).replace('Veyra: ', ''));
  device.stdout.destroy();
  device.stderr.destroy();
  device.kill('SIGHUP');
  for (let logged = 0; logged < 3; logged++) {
    expect((await fetch(`${origin}/%zz`)).status).toBe(400);
    await vi.waitFor(() => expect(device.exitCode ?? device.signalCode).toBeNull());
  }
});

it('remembers a text that a script handed over at night, before the power went', async () => {
  const app = await RunningApp.withoutPage();
  onTestFinished(() => app.close());
  const remote = new RemotePhone(app);
  await remote.connect();
  await installMemoryModels([['car']]);
  await phone.store.set('enabled-apps-setting', '["LongTermMemoryScreen"]');
  const { origin, hash } = new URL(app.address);
  const text = 'The car is due in May.';
  const { status } = await fetch(`${origin}/headless`, {
    method: 'POST',
    headers: { 'x-veyra-token': hash.slice(1) },
    body: JSON.stringify({ action: 'remember', text }),
  });
  expect(status).toBe(202);
  await remote.kill();
  await app.startDevice();
  await app.openPage();
  const waiting = () => readFile(join(app.dataFolder, 'state/requests.json'), 'utf8');
  await vi.waitFor(async () => expect(await waiting()).toBe('[]'), { timeout: 30_000 });
  await remote.connect();
  const memories = await (await Database.getInstance()).MEMORY.getAllMemories();
  expect(memories.map(({ rawText }) => rawText)).toEqual([text]);
});
