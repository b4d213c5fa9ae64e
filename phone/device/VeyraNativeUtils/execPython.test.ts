/*
 * Runs Python scripts and installs packages from a local index, whose small packages each stand
 * for a case. Scripts are checked for their output, for the limits on time, memory and printing,
 * and for having no way to the machine's files, programs or network. Installs are checked for the
 * chosen version, the removal of an older one and the reasons for a refusal.
 */
import { createServer } from 'node:net';
import { afterAll, describe, expect, it } from 'vitest';
import { localServer } from '../../../tests/support/localServer.ts';
import { PackageIndexServer } from '../../../tests/support/packageIndexServer.ts';
import { device } from '../../../tests/support/testDevice.ts';
import { phone } from '../../ports/phone.ts';
import { PackageIndex } from './packages/PackageIndex.ts';
import { createPython } from './python.ts';

/**
 * For "moon", 1.10 must win over 1.0, and the prerelease 2.0rc1 must be passed over. Its range for
 * "tide" allows 1.9 but not 2.0. The index has neither "winapi" nor "lunar", so an install that
 * ignored their conditions would fail.
 */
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
/**
 * Low, so that the endless scripts below end soon. The messages are built from these numbers:
 * 10,000 bytes appear as 10 KB.
 */
const limits = { seconds: 2, megabytes: 400, printedBytes: 10_000 };
const python = createPython({ ...device.context, config }, limits);
afterAll(() => index.close());

describe('execPython', () => {
  it('gives what was printed, and an error as a terminal shows it', async () => {
    const script =
      'import sys, asyncio\nasync def main():\n  await asyncio.sleep(0)\n  print("a")\nasyncio.run(main())';
    // Both output streams end up in one text, in the order of printing. `sys.exit()` without a
    // code counts as success.
    expect(await python.execPython(`${script}\nprint("é", file=sys.stderr, end="")\nsys.exit()`)).toBe('a\né');
    await expect(python.execPython('print("half")\n1/0')).rejects.toThrow(
      /^half\nTraceback \(most recent call last\):\n {2}File "script.py", line 2, in <module>\n {4}1\/0\n[\s\S]*ZeroDivisionError: division by zero$/,
    );
  });

  // One script for each limit: time, memory and printed bytes. The first also shows that earlier
  // output is kept when a script is ended.
  it.each([
    ['print("begun")\nwhile True: pass', 'begun\nThe script was ended: it took longer than 2 seconds.'],
    ['x = []\nwhile True: x.append("a" * 10**6)', 'more than 400 MB'],
    ['while True: print("endless")', 'printed more than 10 KB'],
  ])('ends %j', async (code, reason) => {
    await expect(python.execPython(code)).rejects.toThrow(reason);
  });

  it('gives a script nothing of this machine', async () => {
    // The callback uses `reached` only when a connection arrives, and by then the next line has
    // set it.
    const server = createServer(() => reached.push('the network')).listen(0, '127.0.0.1');
    const reached: string[] = [];
    await new Promise((done) => server.once('listening', done));
    const { port } = server.address() as { port: number };
    const ways = {
      file: `open(${JSON.stringify(import.meta.filename)}).read()`,
      packages: 'open("/site-packages/evil.py", "w", 1).write("x\\n")',
      program: 'subprocess.run(["id"])',
      javascript: '__import__("js")',
      bridge: '(sys.modules.clear(), __import__("pyodide_js"))',
      network: `socket.create_connection(("127.0.0.1", ${port}), 1).send(b"x")`,
    };
    // Each attempt prints its name only if it succeeds, and an exception leaves no trace. Any name
    // in the output therefore means a way out.
    const tries = Object.entries(ways).map(
      ([name, way]) => `try:\n  ${way}\n  print("${name}")\nexcept Exception: pass`,
    );
    const code = `import os, socket, subprocess, sys\nprint(os.system("id"), "HOME" in os.environ and os.environ["HOME"])\n`;
    // 32512 is 127 times 256: the wait status for exit code 127, which shells use for a command
    // that wasn't found. The home folder belongs to Pyodide, not to this machine.
    expect(await python.execPython(code + tries.join('\n'))).toBe('32512 /home/pyodide\n');
    // Asked on the server's side too, so the result doesn't rest on what the script printed.
    expect(reached).toEqual([]);
    server.close();
  });
});

describe('installPipPackage', () => {
  it('installs the newest version with what it needs, in place of an older one', async () => {
    const site = '/documents/app-data/python/site-packages';
    await phone.files.makeFolder(`${site}/moon`);
    await phone.files.makeFolder(`${site}/moon-1.0.dist-info`);
    await phone.files.writeText(`${site}/moon-1.0.dist-info/RECORD`, 'moon/old.py,,\n../../../keep.txt,,\n');
    // Only version 1.0 has this file. Unpacking 1.10 over it would leave it there, so its absence
    // at the end proves that the old version was removed.
    await phone.files.writeText(`${site}/moon/old.py`, '');
    // The package is asked for with a capital letter and still found as "moon".
    expect(await python.installPipPackage('Moon')).toContain('Successfully installed moon-1.10 tide-1.9');
    expect(await python.execPython('import moon; print(moon.phase)')).toBe('full, tide high\n');
    const names = (await phone.files.list(site)).map(({ name }) => name);
    // The complete list also shows that the old version's record folder is gone and that nothing
    // was added for the two conditional requirements.
    expect(names).toEqual(['moon', 'moon-1.10.dist-info', 'tide-1.9.dist-info', 'tide.py']);
    expect(await phone.files.exists(`${site}/moon/old.py`)).toBe(false);
  });

  // The first name looks like an option of pip and must not be taken for one. "outside" itself is
  // in the index, but it requires a package by its address.
  it.each([
    ['--index-url=http://evil', 'not the name of a package'],
    ['', 'not the name of a package'],
    ['unknown', 'There is no package "unknown"'],
    ['native', "isn't written in Python alone"],
    ['changed', 'it was not installed'],
    ['outside', "something that the index doesn't have"],
  ])('refuses %j', async (name, reason) => {
    await expect(python.installPipPackage(name)).rejects.toThrow(reason);
  });

  it('takes no path for a version', async () => {
    // Split at the hyphens, this file name has "/../../stars" where the version belongs. Used in a
    // folder name, that would lead out of the packages' folder.
    const files = [{ filename: 'moon-/../../stars-py3-none-any.whl', url: 'stars', hashes: {} }];
    const { url } = await localServer((_request, response) => response.end(JSON.stringify({ files })));
    await expect(new PackageIndex(url, new Set()).find('moon', '')).rejects.toThrow("can't be installed here");
  });
});
