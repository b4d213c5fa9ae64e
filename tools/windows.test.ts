import { existsSync, readdirSync } from 'node:fs';
import { basename } from 'node:path';
import { expect, it, vi } from 'vitest';

const FORBIDDEN = /[<>:"|?*\\]|[. ](?:\/|$)|(?:^|\/)(?:con|nul|aux|prn|com\d|lpt\d)(?:[./]|$)/i;

it('finds the programs of the device in folders as Windows lists them', async () => {
  const found = readdirSync('phone/device', { recursive: true, encoding: 'utf8' });
  const listed = found.map((file) => file.replaceAll('/', '\\'));
  vi.doMock('node:fs', async (original) => ({ ...(await original<object>()), readdirSync: () => listed }));
  const { default: config } = await import('../vite.device.config.ts');
  const programs = Object.entries(config.build?.rolldownOptions?.input as Record<string, string>);
  expect(programs.length).toBeGreaterThan(10);
  for (const [name, file] of programs) expect([existsSync(file), basename(file)]).toEqual([true, `${name}.ts`]);
  vi.doUnmock('node:fs');
});

it('has no file that Windows forbids, and no two that it takes for one', () => {
  const folders = ['app', 'design', 'phone', 'tests', 'tools'];
  const files = folders.flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((file) => `${folder}/${file}`),
  );
  const lower = files.map((file) => file.toLowerCase());
  expect(files.filter((file) => FORBIDDEN.test(file))).toEqual([]);
  expect(files.filter((_, index) => lower.indexOf(lower[index] ?? '') !== index)).toEqual([]);
});
