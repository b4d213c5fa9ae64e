import { afterAll, beforeAll, expect, it } from 'vitest';
import type { ResultSet } from '../phone/ports/database.ts';
import type { FileEntry } from '../phone/ports/files.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';

const CUTS = 20;
const FILE_SIZE = 200_000;

let app: RunningApp;

beforeAll(async () => {
  app = await RunningApp.withoutPage();
});

afterAll(() => app.close());

const connect = () => {
  const { port, hash } = new URL(app.address);
  return connectClient(Number(port), hash.slice(1));
};

it('all confirmed writes are kept when the device is killed, and no file is incomplete', async () => {
  const confirmed = { rows: 0, settings: 0, files: new Set<string>() };
  const first = await connect();
  await first.call('database.execute', 'CREATE TABLE Written (Number INTEGER PRIMARY KEY)');
  first.close();

  for (let cut = 0; cut < CUTS; cut++) {
    const client = await connect();
    const writeOn = async (write: (number: number) => Promise<void>, from: number) => {
      for (let number = from; ; number++) await write(number);
    };
    const writers = [
      writeOn(async (number) => {
        await client.call('database.execute', 'INSERT OR IGNORE INTO Written VALUES (?)', [number]);
        confirmed.rows = number;
      }, confirmed.rows + 1),
      writeOn(async (number) => {
        await client.call('store.set', 'last', String(number));
        confirmed.settings = number;
      }, confirmed.settings + 1),
      writeOn(async (number) => {
        const name = `${cut}-${number}`;
        await client.call('files.writeBytes', `/documents/${name}`, new Uint8Array(FILE_SIZE).fill(cut + 1));
        confirmed.files.add(name);
      }, 0),
    ];
    const cutOff = Promise.allSettled(writers);
    await new Promise((resolve) => setTimeout(resolve, 20 + Math.random() * 150));
    await app.killDevice();
    client.fail('killed');
    await cutOff;
    await app.startDevice();

    const after = await connect();
    const [rows] = (await after.call('database.execute', 'SELECT COUNT(*) AS Count FROM Written')) as ResultSet[];
    expect(rows?.rows[0]?.Count).toBeGreaterThanOrEqual(confirmed.rows);
    expect(Number(await after.call('store.get', 'last'))).toBeGreaterThanOrEqual(confirmed.settings);
    const files = (await after.call('files.list', '/documents')) as FileEntry[];
    const names = new Set(files.map((file) => file.name));
    expect([...confirmed.files].filter((name) => !names.has(name))).toEqual([]);
    expect(files.filter((file) => file.isFile && file.size !== FILE_SIZE)).toEqual([]);
    after.close();
  }
  expect(confirmed.rows).toBeGreaterThan(CUTS);
});
