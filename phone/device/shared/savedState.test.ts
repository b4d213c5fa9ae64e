import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { startDevice } from '../../../tests/support/testDevice.ts';

const DAMAGED = {
  notices: [{ schedules: {} }, { channels: null }, { schedules: [null] }, { schedules: [{ notice: { id: 'a' } }] }],
  downloads: [[null], [{ id: 'a' }], {}],
  calendar: [{ a: 1 }],
  documents: [{ a: 1 }],
};

test('A file of saved state with anything else in it is put aside, and the device starts', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const [name, contents] of Object.entries(DAMAGED)) {
    for (const content of contents) {
      const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
      const file = join(folder, 'state', `${name}.json`);
      await mkdir(join(folder, 'state'));
      await writeFile(file, JSON.stringify(content));
      const device = await startDevice(folder);
      expect(await device.ports.notices?.scheduled()).toEqual([]);
      await device.close();
      expect(await readFile(`${file}.damaged`, 'utf8')).toBe(JSON.stringify(content));
      await rm(folder, { recursive: true });
    }
  }
  told.mockRestore();
});
