import { createHash } from 'node:crypto';
import { afterAll, describe, expect, it } from 'vitest';
import { localServer } from '../../../tests/support/localServer.ts';
import { PackageIndexServer } from '../../../tests/support/packageIndexServer.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { phone } from '../../ports/phone.ts';
import { PackageIndex } from './packages/PackageIndex.ts';
import { createPython } from './python.ts';

const index = await PackageIndexServer.start({
  'moon-1.0': { files: { 'moon/__init__.py': 'phase = "new"', 'moon/old.py': '' } },
  'moon-1.10': {
    files: { 'moon/__init__.py': 'from tide import level\nphase = "full, tide " + level' },
    requires: ['Tide (<2,>=1.5)', 'winapi ; sys_platform == "win32"', 'lunar ; extra == "dark"'],
  },
  'moon-2.0rc1': { files: { 'moon/__init__.py': '' } },
  'tide-1.9': { files: { 'tide.py': 'level = "high"' } },
  'tide-2.0': { files: { 'tide.py': 'level = "low"' } },
  'native-1.0': { files: {}, tags: 'cp314-cp314-manylinux_2_28_x86_64' },
  'changed-1.0': { files: { 'changed.py': '' } },
  'outside-1.0': { files: { 'outside.py': '' }, requires: ['evil @ https://example.org/evil.whl'] },
});
index.damaged.add('changed-1.0-py3-none-any.whl');
const config = { ...device.context.config, services: { PYTHON_INDEX_URL: index.url } };
const python = createPython({ ...device.context, config });
afterAll(() => index.close());

describe('installPipPackage', () => {
  it('installs the newest version with what it needs, in place of an older one', async () => {
    const site = '/documents/app-data/python/site-packages';
    await phone.files.makeFolder(`${site}/moon`);
    await phone.files.makeFolder(`${site}/moon-1.0.dist-info`);
    await phone.files.writeText(`${site}/moon-1.0.dist-info/RECORD`, 'moon/old.py,,\n../../../keep.txt,,\n');
    await phone.files.writeText(`${site}/moon/old.py`, '');
    expect(await python.installPipPackage('Moon')).toContain('Successfully installed moon-1.10 tide-1.9');
    expect(await phone.files.readText(`${site}/tide.py`)).toBe('level = "high"');
    const names = (await phone.files.list(site)).map(({ name }) => name);
    expect(names).toEqual(['moon', 'moon-1.10.dist-info', 'tide-1.9.dist-info', 'tide.py']);
    expect(await phone.files.exists(`${site}/moon/old.py`)).toBe(false);
  });

  it('installs the version that is asked for', async () => {
    expect(await python.installPipPackage('moon == 1.0')).toContain('Successfully installed moon-1.0');
    await expect(python.installPipPackage('moon>=3')).rejects.toThrow('no version of "moon" that fits ">=3"');
  });

  it('stops while the index is silent', async () => {
    const { url } = await localServer(() => stopping.abort());
    const stopping = new AbortController();
    const silent = createPython({ ...device.context, config: { ...config, services: { PYTHON_INDEX_URL: url } } });
    await expect(silent.installPipPackage('moon', stopping.signal)).rejects.toThrow();
    expect(await python.installPipPackage('moon')).toContain('Successfully installed');
  });

  it.each([
    ['--index-url=http://evil', 'not the name of a package'],
    ['', 'not the name of a package'],
    ['moon=1.0', 'not the name of a package'],
    ['unknown', 'There is no package "unknown"'],
    ['native', "isn't written in Python alone"],
    ['changed', 'it was not installed'],
    ['outside', "something that the index doesn't have"],
  ])('refuses %j', async (name, reason) => {
    await expect(python.installPipPackage(name)).rejects.toThrow(reason);
  });

  it('reads an index that answers with a web page', async () => {
    const bytes = 'a wheel';
    const sha256 = createHash('sha256').update(bytes).digest('hex');
    const page = `<!DOCTYPE html><a href="../files/moon-1.0-py3-none-any.whl#sha256=${sha256}">moon-1.0-py3-none-any.whl</a>
      <a href="moon-1.1-py3-none-any.whl">moon-1.1-py3-none-any.whl</a>
      <a href="moon-1.2-py3-none-any.whl" data-yanked="">moon-1.2-py3-none-any.whl</a>
      <a href="moon-2.0-py3-none-any.whl" data-requires-python="&lt;3.9">moon-2.0-py3-none-any.whl</a>`;
    const { url } = await localServer(({ url }, response) => response.end(url?.endsWith('.whl') ? bytes : page));
    const index = new PackageIndex(`${url}/simple/`, new Set());
    expect(await index.find('moon', '')).toMatchObject({
      version: '1.1',
      url: `${url}/simple/moon/moon-1.1-py3-none-any.whl`,
    });
    const checked = await index.find('moon', '==1.0');
    expect(checked).toMatchObject({ url: `${url}/simple/files/moon-1.0-py3-none-any.whl`, sha256 });
    expect(String(await index.fetch(checked))).toBe(bytes);
    await expect(index.fetch({ ...checked, sha256: sha256.replace(/./, '-') })).rejects.toThrow('not installed');
  });

  it('takes no path for a version', async () => {
    const files = [{ filename: 'moon-/../../stars-py3-none-any.whl', url: 'stars', hashes: {} }];
    const { url } = await localServer((_request, response) => response.end(JSON.stringify({ files })));
    await expect(new PackageIndex(url, new Set()).find('moon', '')).rejects.toThrow("can't be installed here");
  });
});
