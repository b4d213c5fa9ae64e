/*
 * Runs zipping and unzipping through the phone's ports on real files, with good archives and with
 * ones that are hostile, cut or damaged. Each test starts from the same small app folder, so a
 * test can show which files were added, replaced or left alone. The failure tests compare the
 * whole documents tree before and after, and some also check that the work folder is empty. The
 * last test calls `moveAll` directly, to make a move fail halfway.
 */
import { copyFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, describe, expect, it } from 'vitest';
import { rawArchive } from '../../tests/support/rawArchive.ts';
import { device } from '../../tests/support/testDevice.ts';
import { phone } from '../ports/phone.ts';
import { moveAll } from './zip/moveInto.ts';

const { files, zip } = phone;
const { appPaths } = device.context;

/** A .tar.bz2 archive of "tests/fixtures". */
async function fixture(name: string): Promise<string> {
  // The copy has no extension, so its name doesn't tell `isBzip2` what it is.
  await copyFile(`tests/fixtures/archives/${name}.tar.bz2`, await appPaths.real(`/temporary/${name}`));
  return `/temporary/${name}`;
}

/**
 * Maps relative paths to contents, for example "voices/old" to "old". An empty folder adds
 * nothing, so tests must check for one separately.
 */
async function tree(folder: string): Promise<Record<string, string>> {
  const found: Record<string, string> = {};
  for (const entry of await files.list(folder)) {
    if (entry.isFile) found[entry.name] = await files.readText(entry.path);
    else for (const [name, text] of Object.entries(await tree(entry.path))) found[`${entry.name}/${name}`] = text;
  }
  return found;
}

beforeEach(async () => {
  await files.delete('/documents/app');
  await files.makeFolder('/documents/app/voices');
  await files.writeText('/documents/app/settings.json', 'mine');
  await files.writeText('/documents/app/voices/old', 'old');
});

describe('unzip', () => {
  it('brings back what was zipped, over what is there', async () => {
    await files.makeFolder('/temporary/source/voices/empty');
    // 500,000 bytes are more than the 262,144 that are read at once, so this file takes the
    // streaming way in both directions.
    await files.writeText('/temporary/source/naïve name.txt', 'text '.repeat(100_000));
    await files.writeText('/temporary/source/voices/old', 'new');
    const packed: number[] = [];
    const archive = await zip.zip('/temporary/source', '/temporary//source.zip', (part) => packed.push(part));
    expect(archive).toBe('/temporary/source.zip');
    // At least one fraction comes while files are read, and the 1 follows after the archive is in
    // place.
    expect(packed.length).toBeGreaterThan(1);
    expect(packed).toEqual(packed.toSorted());
    expect(packed.at(-1)).toBe(1);
    const fractions: number[] = [];
    // The address form and the slash at the end must lead to the same folder as the plain path.
    const result = await zip.unzip('/temporary/source.zip', 'file:///documents/app/', (part) => fractions.push(part));
    expect(result).toBe('/documents/app');
    expect(await tree('/documents/app')).toEqual({
      'naïve name.txt': 'text '.repeat(100_000),
      'settings.json': 'mine',
      'voices/old': 'new',
    });
    expect(await files.exists('/documents/app/voices/empty')).toBe(true);
    expect(fractions.at(-1)).toBe(1);
    // Neither folder exists yet, so the unpacked folder is moved as a whole after its parent is
    // created.
    await zip.unzip('/temporary/source.zip', '/documents/new/folder');
    expect((await files.list('/documents/new/folder')).length).toBe(2);
  });

  // The first four cases fail when the list of members is checked, before a folder is made. The
  // last has harmless names and is unpacked, then fails while the moves are planned, before the
  // first of them.
  it.each([
    ['leaves the folder', { fine: 'x', '../evil': 'x' }, undefined, '..'],
    ['leaves it the other way', { 'a\\..\\..\\evil': 'x' }, undefined, '..'],
    ['names a whole path', { '/documents/evil': 'x' }, undefined, 'absolute'],
    ['is a link', { fine: '/etc/passwd' }, 0o120777, 'link'],
    ['is a file where the app has a folder', { fine: 'x', voices: 'x' }, undefined, 'same name'],
  ])('changes nothing when a member %s', async (_name, members, mode, message) => {
    const before = await tree('/documents');
    await expect(
      zip.unzip(await rawArchive(members as Record<string, string>, mode), '/documents/app'),
    ).rejects.toThrow(message);
    expect(await tree('/documents')).toEqual(before);
    // Temporary files must be gone after a failure too.
    expect(await appPaths.sortedNames(appPaths.workFolder)).toEqual([]);
  });

  it('refuses members that share their bytes, before anything is written', async () => {
    const path = await rawArchive({ first: 'much', other: 'much' });
    const bytes = (await files.readBytes(path)) as Buffer;
    // "PK\x01\x02" starts an entry in the archive's list, so the last match belongs to `other`.
    const secondInList = bytes.lastIndexOf('PK\x01\x02', undefined, 'latin1');
    // Byte 42 of such an entry holds the position of the member's data header. With 0, `other`
    // points at `first`, whose bytes reach to at least 30 + 5 = 35, so the two overlap.
    bytes.writeUInt32LE(0, secondInList + 42);
    await files.writeBytes(path, bytes);
    await expect(zip.unzip(path, '/documents/app')).rejects.toThrow('the same bytes twice');
    expect(await files.exists('/documents/app/first')).toBe(false);
  });

  it('changes nothing when the archive is damaged, cut or missing', async () => {
    const before = await tree('/documents');
    const path = await rawArchive({ first: 'first', second: 'what was written' });
    const bytes = (await files.readBytes(path)) as Buffer;
    // Both words have four letters and latin1 keeps each byte as it is, so positions and sizes
    // still fit and only the checksum can reveal the change.
    const damaged = Buffer.from(bytes.toString('latin1').replace('what', 'that'), 'latin1');
    await files.writeBytes('/temporary/damaged.zip', damaged);
    // The list of members is at the end of a zip file, so the first half has none.
    await files.writeBytes('/temporary/cut.zip', bytes.subarray(0, bytes.length / 2));
    await expect(zip.unzip('/temporary/damaged.zip', '/documents/app')).rejects.toThrow('damaged: second');
    await expect(zip.unzip('/temporary/cut.zip', '/documents/app')).rejects.toThrow('truncated');
    await expect(zip.unzip('/temporary/none.zip', '/documents/app')).rejects.toThrow('none.zip does not exist');
    expect(await tree('/documents')).toEqual(before);
  });

  it('unpacks a .tar.bz2 archive of several blocks', async () => {
    const fractions: number[] = [];
    await zip.unzip(await fixture('voice'), '/documents/app', (part) => fractions.push(part));
    const { 'en_US-amy-medium.onnx': model = '', ...others } = await tree('/documents/app/vits-piper-en_US-amy-medium');
    // About 2.7 MB, while a bzip2 block holds at most 900,000 bytes, so the content must be joined
    // from several blocks in the right order.
    expect(model).toBe(Array.from({ length: 250_000 }, (_, index) => `weight ${index % 997}\n`).join(''));
    // The long name has 121 characters, more than the 100 that fit into the name field of a tar
    // header.
    expect(others).toEqual({
      MODEL_CARD: 'card',
      'tokens.txt': '_ 0\n',
      [`espeak-ng-data/voices/${'a-long-name-'.repeat(10)}x`]: 'deep',
    });
    expect(await files.readText('/documents/app/settings.json')).toBe('mine');
    expect(fractions.at(-1)).toBe(1);
  });

  it('changes nothing when such an archive is cut or damaged, leaves the folder or holds a link', async () => {
    const before = await tree('/documents');
    const bytes = (await files.readBytes(await fixture('voice'))) as Buffer;
    await files.writeBytes('/temporary/cut', bytes.subarray(0, 12_000));
    // Flips a single bit and keeps the length, so this is damage inside a block and not a missing
    // end.
    bytes.writeUInt8(bytes.readUInt8(9_000) ^ 1, 9_000);
    await files.writeBytes('/temporary/damaged', bytes);
    await expect(zip.unzip('/temporary/cut', '/documents/app')).rejects.toThrow('damaged');
    await expect(zip.unzip('/temporary/damaged', '/documents/app')).rejects.toThrow('damaged');
    await expect(zip.unzip(await fixture('outside'), '/documents/app')).rejects.toThrow('..');
    await expect(zip.unzip(await fixture('link'), '/documents/app')).rejects.toThrow('link');
    expect(await tree('/documents')).toEqual(before);
    expect(await appPaths.sortedNames(appPaths.workFolder)).toEqual([]);
  });

  it('puts back what it had replaced when a later member cannot be moved', async () => {
    const [from, app] = [appPaths.temporary(), await appPaths.real('/documents/app')];
    await writeFile(from, 'theirs');
    // The first move succeeds. The second has a source that was never created, so it fails after
    // `voices/old` was put aside, and both steps must be undone.
    const moves = [
      { from, to: join(app, 'settings.json'), replaces: true },
      { from: appPaths.temporary(), to: join(app, 'voices/old'), replaces: true },
    ];
    await expect(moveAll(moves, appPaths.temporary())).rejects.toThrow('ENOENT');
    expect(await tree('/documents/app')).toEqual({ 'settings.json': 'mine', 'voices/old': 'old' });
  });
});
