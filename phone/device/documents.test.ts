/*
 * Checks how the documents port links files of the machine, lists folders, hands saved files to
 * the page and takes in uploads. A restart is played by closing a device and starting another on
 * the same data folder. The tests share one home folder, and the first two also a data folder, so
 * what one leaves there is visible to the next.
 */
import { mkdir, mkdtemp, readdir, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest';
import { startDevice } from '../../tests/support/testDevice.ts';
import type { Documents } from '../ports/documents.ts';
import type { Files } from '../ports/files.ts';
import type { DocumentsPageSide } from '../ports/pageSide.ts';
import type { VeyraNativeUtils } from '../ports/VeyraNativeUtils.ts';

/**
 * The casts only narrow the partial ports for the type checker; a missing port would show at its
 * first use. The caller has to close the device.
 */
async function start(dataFolder: string) {
  const device = await startDevice(dataFolder);
  return {
    device,
    documents: device.ports.documents as Documents & DocumentsPageSide,
    files: device.ports.files as Files,
    utils: device.ports.VeyraNativeUtils as VeyraNativeUtils,
  };
}

describe('documents', () => {
  let home: string;
  beforeAll(async () => {
    // The temporary folder may lie behind a symbolic link, as on macOS. Listings answer with
    // resolved paths, so the comparison with the models folder would fail there without realpath.
    home = await realpath(await mkdtemp(join(tmpdir(), 'veyra-home-')));
    await writeFile(join(home, 'ä b.gguf'), 'model');
  });
  afterAll(() => rm(home, { recursive: true }));

  it('are linked where they lie, and stay so only when kept', async () => {
    const data = join(home, 'data');
    const first = await start(data);
    const folder = await first.documents.folders(home);
    // The device's own data folder lies in home and is listed too. It comes first as a folder; by
    // name alone, an English collation would put ä, sorted like a, before d.
    expect(folder.entries.map(({ name, isFolder }) => [name, isFolder])).toEqual([
      ['data', true],
      ['ä b.gguf', false],
    ]);
    const model = await first.documents.linked(join(home, 'ä b.gguf'));
    expect(model.uri).toMatch(/^content:.*%C3%A4%20b\.gguf$/);
    expect(await first.utils.getContentUriMetadata(model.uri)).toEqual({ _display_name: 'ä b.gguf', _size: 5 });
    await first.device.close();

    const second = await start(data);
    // The link was not kept, so the new device doesn't know the address, although the file still
    // lies there.
    await expect(second.files.readBytes(model.uri)).rejects.toThrow('ä b.gguf does not exist');
    expect(await second.documents.linked(join(home, 'ä b.gguf'))).toEqual(model);
    // Keeps the link beyond the close. The third device reads through the address without linking
    // the file again.
    await second.utils.takePersistableUriPermission(model.uri);
    await second.device.close();

    const third = await start(data);
    expect(await third.files.readBase64(model.uri)).toBe(btoa('model'));
    // A kept link is no copy: with the original gone, the address fails as well.
    await rm(join(home, 'ä b.gguf'));
    await expect(third.utils.getContentUriMetadata(model.uri)).rejects.toThrow('ä b.gguf does not exist');
    await third.device.close();
  });

  it('are offered where they fit, beginning where the last choice ended', async () => {
    const data = join(home, 'data');
    const models = join(home, 'models');
    await mkdir(join(models, 'old.gguf.d'), { recursive: true });
    // a.GGUF shows that case is ignored. The name gguf has no dot, so it doesn't end in .gguf.
    for (const name of ['a.GGUF', 'notes.txt', 'gguf']) await writeFile(join(models, name), '');
    const names = async (documents: Documents & DocumentsPageSide, path?: string, types?: string[]) =>
      (await documents.folders(path, types)).entries.map(({ name }) => name);

    const first = await start(data);
    expect(await names(first.documents, models, ['.gguf', '.pte'])).toEqual(['old.gguf.d', 'a.GGUF']);
    expect(await names(first.documents, models, ['*/*'])).toHaveLength(4);
    await first.device.close();
    const second = await start(data);
    expect((await second.documents.folders()).path).toBe(models);
    await rm(models, { recursive: true });
    // The remembered folder was deleted, so the listing falls back to the user's home.
    expect((await second.documents.folders()).path).toBe(await realpath(homedir()));
    await second.device.close();
  });

  it("never lead to the phone's own data", async () => {
    const { documents, device } = await start(join(home, 'own'));
    // The link lies outside the data folder but leads into it. Only a check of the resolved path
    // can refuse it.
    await symlink(join(home, 'own/store.key'), join(home, 'harmless.txt'));
    for (const path of ['own/store.key', 'harmless.txt', 'own']) {
      await expect(documents.linked(join(home, path)), path).rejects.toThrow();
    }
    await device.close();
  });

  it('saved by the app are offered to the page once, and gone after a restart', async () => {
    const data = join(home, 'saving');
    const { device, documents, files, utils } = await start(data);
    await files.writeText('/temporary/backup.zip', 'first');
    const { uri: folder } = await documents.requestFolder();
    await utils.androidCopyFileToSafDirectory('file:///temporary/backup.zip', folder);
    // The name becomes a_.._b. Two dots inside a plain name are accepted, while ../x below is
    // refused for its separator.
    const note = await documents.createFile(folder, 'a/../b'.replaceAll('/', '_'), 'text/plain');
    await files.writeBase64(note, btoa('second'));

    const offered: string[] = [];
    documents.on('saved', ({ name }) => offered.push(name));
    // The offer is expected only after on has returned, so its deletion timers are made with the
    // faked setTimeout. setImmediate stays real and gives the offer its turn.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    await new Promise(setImmediate);
    expect(offered).toEqual(['backup.zip', 'a_.._b']);
    expect(await device.ports.control?.sharedFiles()).toMatchObject([{ name: 'backup.zip', size: 5 }, { size: 6 }]);
    // Exactly the delay after which an offered document is deleted. Real timers must return before
    // the poll, which waits with setTimeout itself.
    vi.advanceTimersByTime(3_600_000);
    vi.useRealTimers();
    await expect.poll(() => readdir(join(data, 'shared'))).toEqual([]);
    await expect(documents.createFile(folder, '../x', '')).rejects.toThrow('not a file name');
    await device.close();

    const restarted = await start(data);
    await expect(restarted.files.readBytes(note)).rejects.toThrow('does not exist');
    await restarted.device.close();
  });

  it('from the page become copies with a plain name', async () => {
    const { device, files } = await start(join(home, 'picked'));
    // The right column is the end of the address: accents are dropped, a run of other characters
    // becomes one underscore, and a name with nothing left becomes file. The reported name stays
    // as given.
    for (const [name, ascii] of [
      ['Töne (1).PNG', 'Tone_1_.PNG'],
      ['../../store.key', '_store.key'],
      ['写真.jpeg', 'file.jpeg'],
      ['', 'file'],
    ] as const) {
      const picked = await device.receiveUpload(name, Readable.from([Buffer.from('12'), Buffer.from('3')]));
      expect(picked).toMatchObject({ name, size: 3 });
      expect(picked.uri.split('/').at(-1)).toBe(ascii);
      expect(await files.readText(picked.uri)).toBe('123');
    }
    // Fails at its first chunk, like an upload whose page disappears. The error has to reach the
    // caller instead of a half file.
    const broken = Readable.from([Buffer.from('1')]).map(() => {
      throw new Error('The page went away');
    });
    await expect(device.receiveUpload('x.txt', broken)).rejects.toThrow('went away');
    await device.close();
  });
});
