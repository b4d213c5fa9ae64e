import { mkdtemp, readdir, readFile, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, it } from 'vitest';
import { startDevice } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';

describe('files', () => {
  const { files } = phone;

  it('keeps to the three roots', async () => {
    for (const path of ['/etc/passwd', '/documents/../../store.key', 'documents/a', '/', 'file:///caches/../x']) {
      await expect(files.readText(path), path).rejects.toThrow();
    }
    for (const root of ['/documents', 'file:///documents//', '/caches/.']) {
      await expect(files.delete(root), root).rejects.toThrow();
    }
  });

  it('refuses links that lead outside', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const device = await startDevice(folder);
    await symlink('/etc', join(folder, 'roots/documents/link'));
    await expect(device.ports.files?.readText('/documents/link/hostname')).rejects.toThrow('outside');
    expect(await device.ports.files?.list('/documents')).toEqual([]);
    await device.close();
  });

  it('writes, lists, moves and deletes', async () => {
    await files.makeFolder('/documents/a/b');
    await files.writeText('file:///documents//a/100%25 ä.txt', 'one');
    await files.appendText('/documents/a/100%25 ä.txt', ' two');
    await files.writeBytes('/documents/a/b/bytes', new Uint8Array([1, 2, 3]));
    const names = (await files.list('/documents/a/')).map((file) => `${file.name} ${file.size} ${file.isFolder}`);
    expect(names[0]).toBe('100%25 ä.txt 7 false');
    expect(await files.folderSize('/documents/a')).toBe(10);
    await files.makeFolder('/documents/c');
    await files.move('/documents/a/b', '/documents/c');
    expect(await files.readBase64('/documents/c/bytes')).toBe('AQID');
    await files.delete('/documents/a');
    await files.delete('/documents/a');
    await expect(files.stat('/documents/a')).rejects.toThrow('does not exist');
  });

  it('never makes a folder by writing, and leaves nothing behind', async () => {
    await expect(files.writeText('/documents/gone/late.txt', 'x')).rejects.toThrow('does not exist');
    expect(await files.exists('/documents/gone')).toBe(false);
  });

  it('keeps the order of writes', async () => {
    const texts = Array.from({ length: 20 }, (_, index) => 'x'.repeat(2_000_000 - index * 100_000));
    await Promise.all(texts.map((text) => files.writeText('/temporary/order', text)));
    expect((await files.stat('/temporary/order')).size).toBe(100_000);
  });
});

describe('store', () => {
  it('keeps texts encrypted, over restarts, bound to their key', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const first = await startDevice(folder);
    await first.ports.store?.setMany({ apiKey: 'sk-very-secret', empty: '' });
    await first.close();
    for (const file of await readdir(folder, { withFileTypes: true })) {
      if (file.isFile()) expect((await readFile(join(folder, file.name))).includes('very-secret')).toBe(false);
    }
    const second = await startDevice(folder);
    const texts = await second.ports.store?.getMany(['apiKey', 'empty', 'none']);
    expect(texts).toEqual({ apiKey: 'sk-very-secret', empty: '', none: null });
    await second.close();
  });
});

describe('database', () => {
  const { database } = phone;

  it('runs batches whole or not at all', async () => {
    await database.open('veyra.db');
    await database.execute('CREATE TABLE Parent (Id INTEGER PRIMARY KEY, On_ INTEGER)');
    await database.execute('CREATE TABLE Child (ParentId INTEGER NOT NULL)');
    await database.batch([
      { sql: 'INSERT INTO Parent (On_) VALUES (?)', values: [true] },
      { sql: 'INSERT INTO Child VALUES (?)', values: [{ insertIdOf: 0 }] },
    ]);
    const failing = [{ sql: 'DELETE FROM Parent' }, { sql: 'INSERT INTO Child VALUES (?)', values: [null] }];
    await expect(database.batch(failing)).rejects.toThrow();
    const [result] = await database.execute('SELECT * FROM Parent JOIN Child ON ParentId = Id');
    expect(result?.rows).toEqual([{ Id: 1, On_: 1, ParentId: 1 }]);
  });

  it('refuses transactions of the caller, and several statements in one', async () => {
    await expect(database.execute(' begin')).rejects.toThrow('batch');
    await expect(database.execute('SELECT 1; DROP TABLE Parent')).rejects.toThrow();
  });
});
