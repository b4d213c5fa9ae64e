/*
 * Tests what the device keeps on disk: files under the three roots, the encrypted store, the
 * SQLite database and the lock on the data folder. Most file tests and all database tests use the
 * shared `phone`, so what one leaves there is seen by the next. Tests that restart, damage or copy
 * a data folder start their own device on a temporary one. They close the device before they
 * change its files, or copy the folder while it is open to get what a crash would leave.
 */
import { copyFile, cp, mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { describe, expect, it, vi } from 'vitest';
import { startDevice } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { FolderLock, portOfHolder } from './start/folderLock.ts';

describe('files', () => {
  const { files } = phone;

  it('keeps to the three roots', async () => {
    // These try a path outside the roots, climbing out with dots, a missing first slash, no root
    // at all, and climbing out of a file address.
    for (const path of ['/etc/passwd', '/documents/../../store.key', 'documents/a', '/', 'file:///caches/../x']) {
      await expect(files.readText(path), path).rejects.toThrow();
    }
    // Each of these is a root itself in another spelling. Deleting one would take away everything
    // the app keeps there.
    for (const root of ['/documents', 'file:///documents//', '/caches/.']) {
      await expect(files.delete(root), root).rejects.toThrow();
    }
  });

  it('refuses links that lead outside', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const device = await startDevice(folder);
    // The app's `/documents` is the folder `roots/documents` on disk, so the link is placed there
    // directly, past the port.
    await symlink('/etc', join(folder, 'roots/documents/link'));
    await expect(device.ports.files?.readText('/documents/link/hostname')).rejects.toThrow('outside');
    // The link isn't listed either, so the app doesn't come across a path that it can't read.
    expect(await device.ports.files?.list('/documents')).toEqual([]);
    await device.close();
  });

  it('writes nothing through a link that leads nowhere', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const device = await startDevice(folder);
    await symlink(join(folder, 'evil'), join(folder, 'roots/documents/link'));
    // Opening such a link for appending would create the file it points to, although nothing
    // exists there yet to be recognised as outside.
    await expect(device.ports.files?.appendText('/documents/link', 'x')).rejects.toThrow('link');
    await expect(device.ports.files?.makeFolder('/documents/link/a')).rejects.toThrow('link');
    expect(await readdir(folder)).not.toContain('evil');
    await device.close();
  });

  it("tells failures of the system with the app's own path", async () => {
    await files.makeFolder('/documents/folder/inner');
    const message = '/documents/folder: illegal operation on a directory';
    await expect(files.readText('file:///documents/folder')).rejects.toThrow(message);
    // The system's own messages quote the real path, so a message without any quote mark shows
    // that this path was removed.
    await expect(files.writeText('/documents/folder', 'x')).rejects.toThrow(/^\/documents[^']*$/);
    await expect(files.appendText('/documents/folder', 'x')).rejects.toThrow(message);
  });

  it('reads a text without the mark that some editors put in front of it', async () => {
    await files.writeText('/temporary/marked', '\uFEFF{}');
    expect(await files.readText('/temporary/marked')).toBe('{}');
    await files.delete('/temporary/marked');
  });

  it('writes, lists, moves and deletes', async () => {
    await files.makeFolder('/documents/a/b');
    // The address and the plain path in the next line must lead to the same file. `%25` stays as
    // it is in the name and isn't decoded to a percent sign.
    await files.writeText('file:///documents//a/100%25 ä.txt', 'one');
    await files.appendText('/documents/a/100%25 ä.txt', ' two');
    await files.writeBytes('/documents/a/b/bytes', new Uint8Array([1, 2, 3]));
    const names = (await files.list('/documents/a/')).map((file) => `${file.name} ${file.size} ${file.isFolder}`);
    expect(names[0]).toBe('100%25 ä.txt 7 false');
    // "one two" has 7 bytes, and the file in the inner folder has 3.
    expect(await files.folderSize('/documents/a')).toBe(10);
    await files.makeFolder('/documents/c');
    // The target already exists and is empty. The moved folder takes its place instead of going
    // inside it, so the file is then at `/documents/c/bytes`.
    await files.move('/documents/a/b', '/documents/c');
    expect(await files.readBase64('/documents/c/bytes')).toBe('AQID');
    await files.delete('/documents/a');
    // Deleting what is already gone succeeds, whereas `stat` below fails for a missing path.
    await files.delete('/documents/a');
    await expect(files.stat('/documents/a')).rejects.toThrow('does not exist');
  });

  it('never makes a folder by writing, and leaves nothing behind', async () => {
    await expect(files.writeText('/documents/gone/late.txt', 'x')).rejects.toThrow('does not exist');
    // The refused write must not have made the missing folder on its way.
    expect(await files.exists('/documents/gone')).toBe(false);
  });

  it('keeps the order of writes', async () => {
    // The lengths fall from 2,000,000 to 100,000. If the writes ran side by side, the short last
    // one could finish first and be overwritten by a longer, earlier one.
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
    // Searches each file directly in the data folder, whatever its name, for the plain text.
    for (const file of await readdir(folder, { withFileTypes: true })) {
      if (file.isFile()) expect((await readFile(join(folder, file.name))).includes('very-secret')).toBe(false);
    }
    const second = await startDevice(folder);
    const texts = await second.ports.store?.getMany(['apiKey', 'empty', 'none']);
    // A key that was never stored comes back as null and isn't left out of the answer.
    expect(texts).toEqual({ apiKey: 'sk-very-secret', empty: '', none: null });
    await second.close();
  });

  it('keeps nothing of what was removed or replaced', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const device = await startDevice(folder);
    await device.ports.store?.setMany({ draft: 'My secret', key: 'sk-old' });
    // A second connection reads the encrypted values as they are stored, because the port only
    // returns decrypted texts.
    const reader = new Sqlite(join(folder, 'store.db'), { readonly: true });
    const encrypted = reader.prepare<[], Buffer>('SELECT Value FROM Texts').pluck().all();
    reader.close();
    // Counts how many of the old encrypted values are still somewhere in the bytes of the database
    // or its log. SQLite may leave deleted content in both, where no query shows it.
    const left = async () => {
      const files = ['store.db', 'store.db-wal'].map((name) => readFile(join(folder, name)));
      const bytes = Buffer.concat(await Promise.all(files));
      return encrypted.filter((value) => bytes.includes(value)).length;
    };
    // Finding both values first proves that the search works, so that the 0 below means something.
    expect(await left()).toBe(2);
    await device.ports.store?.remove('draft');
    await device.ports.store?.set('key', 'sk-new');
    // The old bytes needn't be gone as soon as the calls return, so this tries again for up to
    // four seconds.
    await vi.waitFor(async () => expect(await left()).toBe(0), 4000);
    await device.close();
  });

  it('makes an empty key anew only while it would open nothing', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const key = join(folder, 'store.key');
    await writeFile(key, '');
    const device = await startDevice(folder);
    await device.ports.store?.set('a', 'one');
    await device.close();
    // The working key is put back at the end, to show that the refused start left the stored text
    // readable.
    const right = await readFile(key);
    await writeFile(key, '');
    await expect(startDevice(folder)).rejects.toThrow(key);
    await writeFile(key, right);
    const again = await startDevice(folder);
    expect(await again.ports.store?.get('a')).toBe('one');
    await again.close();
  });
});

describe('after damage', () => {
  /** A device's folder with two settings and a table, then changed by `damage`. */
  async function damaged(damage: (folder: string) => Promise<unknown>): Promise<string> {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const device = await startDevice(folder);
    await device.ports.store?.setMany({ first: 'one', second: 'two' });
    await device.ports.database?.execute('CREATE TABLE Kept (Id)');
    // Closed before the damage, so that the running device can't write over it or hold the files
    // open.
    await device.close();
    await damage(folder);
    return folder;
  }
  // Gives 11,000 bytes without the header of an SQLite file.
  const overwrite = (name: string) => (folder: string) => writeFile(join(folder, name), 'no database'.repeat(1000));

  it.each([
    ['store.db is damaged. Put', overwrite('store.db')],
    ["store.key doesn't fit", (folder: string) => writeFile(join(folder, 'store.key'), '')],
    ["store.key doesn't fit", (folder: string) => writeFile(join(folder, 'store.key'), Buffer.alloc(32))],
    ['store.key is missing', (folder: string) => rm(join(folder, 'store.key'))],
  ])('the start says "%s"', async (message, damage) => {
    const folder = await damaged(damage);
    // The message must begin with the full path, so that the user knows which file to deal with.
    await expect(startDevice(folder)).rejects.toThrow(`${folder}/${message}`);
  });

  it('of the database, the app says which file', async () => {
    const folder = await damaged(overwrite('veyra.db'));
    // Unlike a damaged store, a damaged database doesn't prevent the start. Only opening it fails,
    // and the settings can still be read.
    const device = await startDevice(folder);
    await expect(device.ports.database?.open('veyra.db')).rejects.toThrow(`${folder}/veyra.db is damaged`);
    expect(await device.ports.store?.get('first')).toBe('one');
    await device.close();
  });

  it('by the log of a crash, which lies beside a copy that was put back, the copy is used alone', async () => {
    let crashed = '';
    const folder = await damaged(async (folder) => {
      const file = join(folder, 'veyra.db');
      let sqlite = new Sqlite(file);
      // Uses whichever connection `sqlite` holds at the time of the call, so it also works after
      // the file is opened again below.
      const add = (count: number) => {
        const insert = sqlite.prepare('INSERT INTO Words (Word) VALUES (random())');
        sqlite.transaction(() => Array.from({ length: count }, () => insert.run()))();
      };
      // The words are random and the index sorts them, so even a few new rows change pages all
      // over the index. Pages from a later log would not fit an older copy of the file.
      sqlite.exec('CREATE TABLE Words (Id INTEGER PRIMARY KEY, Word TEXT); CREATE INDEX Sorted ON Words (Word)');
      add(3000);
      sqlite.close();
      // Closing the last connection has moved the log into the file, so this copy is complete with
      // 3000 rows.
      const copy = await readFile(file);
      sqlite = new Sqlite(file);
      add(10_000);
      // Moves the 10,000 rows into the file and empties the log, so that the next 50 are only in
      // the log.
      sqlite.pragma('wal_checkpoint(TRUNCATE)');
      add(50);
      crashed = await mkdtemp(join(tmpdir(), 'veyra-'));
      // Copied while the connection is open, so the log is still there, as after a crash.
      await cp(folder, crashed, { recursive: true });
      sqlite.close();
      await writeFile(file, copy);
      // Closing removed the log, so it is taken from the crashed folder and laid beside the older
      // copy.
      await copyFile(join(crashed, 'veyra.db-wal'), `${file}-wal`);
    });
    const open = async (folder: string) => {
      const device = await startDevice(folder);
      // Asked twice, because the answer is true only the first time.
      const answers = [await device.ports.database?.wasPutBack(), await device.ports.database?.wasPutBack()];
      const found = await device.ports.database?.execute('SELECT COUNT(*) AS Words FROM Words');
      await device.close();
      return [...answers, ...(found?.[0]?.rows ?? [])];
    };
    // Only the 3000 rows of the copy count. The log that doesn't belong to it is renamed, not
    // deleted.
    expect(await open(folder)).toEqual([true, false, { Words: 3000 }]);
    expect(await readdir(folder)).toContain('veyra.db-wal.old');
    // A crash alone loses nothing.
    expect(await open(crashed)).toEqual([false, false, { Words: 13_050 }]);
  });

  it('by a crash, what was deleted just before it is gone after the next start', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    const words = async (folder: string) => {
      const names = (await readdir(folder)).filter((name) => name.startsWith('veyra.db'));
      // Latin-1 turns every byte into one character, so binary files can be searched for a word.
      // The prefix also covers the log.
      return (await Promise.all(names.map((name) => readFile(join(folder, name), 'latin1')))).join('');
    };
    const first = await startDevice(folder);
    await first.ports.database?.execute('CREATE TABLE Words AS SELECT ? AS Word', ['periwinkle']);
    // Closing brings the word into the database file itself, so the deletion below has something
    // to leave behind.
    await first.close();
    const second = await startDevice(folder);
    await second.ports.database?.execute('DELETE FROM Words');
    const crashed = await mkdtemp(join(tmpdir(), 'veyra-'));
    await cp(folder, crashed, { recursive: true });
    await second.close();
    // Makes sure that the copy was taken before the word was cleaned away. Otherwise the check
    // after the third start would prove nothing.
    expect(await words(crashed)).toContain('periwinkle');
    const third = await startDevice(crashed);
    await third.ports.database?.open('veyra.db');
    await vi.waitFor(async () => expect(await words(crashed)).not.toContain('periwinkle'), 4000);
    await third.close();
  });

  it('of one setting, the others are as before', async () => {
    const folder = await damaged(async (folder) => {
      const sqlite = new Sqlite(join(folder, 'store.db'));
      // Replaces one encrypted value with bytes that can't be decrypted. Its text then reads as
      // null, and the rest of the same request is still answered.
      sqlite.exec("UPDATE Texts SET Value = zeroblob(40) WHERE Key = 'first'");
      sqlite.close();
    });
    const device = await startDevice(folder);
    expect(await device.ports.store?.getMany(['first', 'second'])).toEqual({ first: null, second: 'two' });
    await device.close();
  });

  it('of what the ports keep, it begins anew and puts the damaged files aside', async () => {
    // `null` and `[]` are valid JSON but not objects, and the third text breaks off. Only the
    // permissions are sound, so their file is not put aside.
    const states = { downloads: 'null', notices: '[]', documents: '{"a"', permissions: '{}' };
    const folder = await damaged(async (folder) => {
      for (const [name, text] of Object.entries(states)) await writeFile(join(folder, 'state', `${name}.json`), text);
    });
    const device = await startDevice(folder);
    expect(await device.ports.downloads?.list()).toEqual([]);
    await device.close();
    const files = await readdir(join(folder, 'state'));
    expect(files.filter((name) => name.endsWith('.damaged'))).toEqual(
      ['documents', 'downloads', 'notices'].map((name) => `${name}.json.damaged`),
    );
  });

  it('an empty key is made anew while nothing is stored', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'veyra-'));
    await writeFile(join(folder, 'store.key'), '');
    const device = await startDevice(folder);
    await device.ports.store?.set('first', 'one');
    expect(await device.ports.store?.get('first')).toBe('one');
    await device.close();
  });

  it('the lock is made anew, and holds', async () => {
    const folder = await damaged(overwrite('running.lock'));
    // The first attempt finds no database in the file, so `take` deletes it and locks a new one.
    const lock = FolderLock.take(folder);
    expect(lock).toBeDefined();
    // The lock belongs to the connection, not the process, so a second attempt is refused even
    // from here.
    expect(FolderLock.take(folder)).toBeUndefined();
    lock?.tell(4000);
    expect(await portOfHolder(folder)).toBe(4000);
    // As an earlier version wrote it.
    await writeFile(join(folder, 'running.json'), '{"port":4000}');
    // Without `marksFiles` in the text, this fails at once and doesn't wait for the port.
    await expect(portOfHolder(folder)).rejects.toThrow('An earlier version of Veyra is still running.');
    lock?.release();
  });
});

describe('database', () => {
  const { database } = phone;

  it('runs batches whole or not at all', async () => {
    await database.open('veyra.db');
    await database.execute('CREATE TABLE Parent (Id INTEGER PRIMARY KEY, On_ INTEGER)');
    await database.execute('CREATE TABLE Child (ParentId INTEGER NOT NULL)');
    // `insertIdOf: 0` stands for the row id that the first statement of the batch produced, here
    // 1. The value `true` is stored as 1.
    await database.batch([
      { sql: 'INSERT INTO Parent (On_) VALUES (?)', values: [true] },
      { sql: 'INSERT INTO Child VALUES (?)', values: [{ insertIdOf: 0 }] },
    ]);
    // The null breaks the NOT NULL rule after the deletion has already run, so the deletion must
    // be undone as well.
    const failing = [{ sql: 'DELETE FROM Parent' }, { sql: 'INSERT INTO Child VALUES (?)', values: [null] }];
    await expect(database.batch(failing)).rejects.toThrow();
    const [result] = await database.execute('SELECT * FROM Parent JOIN Child ON ParentId = Id');
    expect(result?.rows).toEqual([{ Id: 1, On_: 1, ParentId: 1 }]);
  });

  it('refuses transactions of the caller, and several statements in one', async () => {
    await expect(database.execute(' begin')).rejects.toThrow('batch');
    await expect(database.execute('SELECT 1; DROP TABLE Parent')).rejects.toThrow();
  });

  it('shows a snapshot as it was, also after a start on a full disk', async () => {
    // So the file was opened then.
    await database.execute('PRAGMA locking_mode = EXCLUSIVE');
    await database.execute('CREATE TABLE Word (Text TEXT)');
    await database.execute("INSERT INTO Word VALUES ('early')");
    await database.openSnapshot();
    // Changed after the snapshot was opened, so the snapshot must still show the earlier word.
    await database.execute("UPDATE Word SET Text = 'late'");
    expect((await database.readSnapshot('SELECT * FROM Word'))[0]?.rows).toEqual([{ Text: 'early' }]);
    await expect(database.readSnapshot('DELETE FROM Word')).rejects.toThrow('readonly');
    await database.closeSnapshot();
    // Once closed, the snapshot refuses to read and doesn't fall back to the current data.
    await expect(database.readSnapshot('SELECT * FROM Word')).rejects.toThrow('interrupted');
  });
});
