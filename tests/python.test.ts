import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { Phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { PackageIndexServer } from './support/packageIndexServer.ts';

declare const veyraPhone: Phone;

let app: RunningApp;
let index: PackageIndexServer;

beforeAll(async () => {
  index = await PackageIndexServer.start({ 'moon-1.0': { files: { 'moon/__init__.py': 'phase = "full"' } } });
  app = await RunningApp.start({ PYTHON_INDEX_URL: index.url });
  await app.control('openRoute', 'PythonAppScreen');
});
afterAll(async () => {
  await app.close();
  index.close();
});

const button = (name: string) => app.page.getByRole('button', { name });
const editor = () => app.page.getByRole('textbox', { name: 'Editor' });

async function run(code?: string): Promise<void> {
  if (code !== undefined) await editor().fill(code);
  await button('▶ Run').click();
}

/** The result of the device: the output or the error. The script is stopped after `ms`. */
const exec = (code: string, ms = 30_000) =>
  app.page.evaluate(
    async ([code, ms]) => {
      const { execPython } = veyraPhone.VeyraNativeUtils;
      // The start is not measured.
      await execPython('');
      return execPython(code, AbortSignal.timeout(ms)).catch(({ message }: Error) => message);
    },
    [code, ms] as const,
  );

it('runs a script, shows an error in red, and runs the next one', async () => {
  await run();
  await app.page.getByText('Hello Veyra!', { exact: true }).waitFor();
  await run('1/0');
  const error = app.page.getByText(/^> Running script\.\.\.\s+Error:[\s\S]+ZeroDivisionError: division by zero$/);
  await error.waitFor();
  expect(await error.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(255, 99, 71)');
});

it('stops an endless loop, and runs the next script', async () => {
  await run('while True: pass');
  await button('Stop').click();
  await app.page.getByText(/The script was ended: you have stopped it\.$/).waitFor();
  await run('for i in range(60_000): print(i, "lines")');
  const output = app.page.getByText(/59999 lines\s*$/);
  await output.waitFor();
  // It is scrollable, and scrolled to the end.
  await expect.poll(() => output.isVisible()).toBe(true);
  const box = await output.evaluate((text) => text.parentElement?.parentElement?.getBoundingClientRect().height);
  expect(box).toBeLessThan(400);
});

it('keeps the indentation, indents lines with Tab, and asks before clearing the editor', async () => {
  await editor().fill('');
  await editor().pressSequentially('for i in "ab":\nprint(i)\n');
  await app.page.keyboard.press('Shift+Tab');
  await editor().pressSequentially('if 1:\n');
  await app.page.keyboard.press('Shift+Tab');
  await app.page.keyboard.press('Tab');
  await editor().pressSequentially('pass');
  const code = 'for i in "ab":\n    print(i)\nif 1:\n    pass';
  expect(await editor().inputValue()).toBe(code);
  // Keyboard users can always leave the field: if there is nothing to unindent, and before the first change.
  for (const keys of ['Shift+Tab', 'Shift+Tab', 'Tab', 'Tab']) await app.page.keyboard.press(keys);
  expect(await editor().inputValue()).toBe('for i in "ab":\n    print(i)\nif 1:\npass');
  expect(await editor().evaluate((field) => field === document.activeElement)).toBe(false);
  await editor().fill(code);
  await button('Clear').click();
  await app.page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click();
  expect(await editor().inputValue()).toBe(code);
});

it('installs a package, uses it and deletes it', async () => {
  const { page } = app;
  await page.getByPlaceholder('package-name').fill('moon==1.0');
  await button('Add').click();
  await page.getByText('Successfully installed moon-1.0').waitFor();
  await run('import moon\nprint("The moon is", moon.phase)');
  await page.getByText('The moon is full', { exact: true }).waitFor();
  await button('Delete moon').first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByText('moon', { exact: true }).waitFor({ state: 'detached' });
  expect(await page.getByText('moon-1.0.dist-info').count()).toBe(1);
  await run();
  await page.getByText(/No module named 'moon'$/).waitFor();
});

it.each([
  ['import asyncio\nasync def main():\n  await asyncio.sleep(0)\n  print("é", end="")\nasyncio.run(main())', /^é$/],
  ['import sys\nprint("a", file=sys.stderr)\nsys.exit()', /^a\n$/],
  ['print("half")\n1/0', /^half\nTraceback[\s\S]+File "script.py", line 2, in <module>\n {4}1\/0\n[\s\S]+by zero$/],
  ['input("Name? ")', /EOFError: input\(\) can't ask anything here\./],
  ['print(1)\nprint(2)\nimport time\ntime.sleep(100)', /^1\n2\nThe script was ended: you have stopped it\.$/],
  ['for i in range(9999): print(i)\nwhile True: pass', /\n9998\nThe script was ended: you have stopped it\.$/],
  ['x = []\nwhile True: x.append("a" * 10**6)', /MemoryError$/],
  ['while True: print("endless")', /it printed more than 1000 KB\.$/],
  ['print("a" * 3 * 10**8)', /it printed more than 1000 KB\.$/],
  ['open("/etc/passwd")', /FileNotFoundError/],
  ['import js', /ModuleNotFoundError/],
])('answers %j', async (code, expected) => {
  const ms = code.includes('sleep(100)') || code.endsWith('pass') ? 2000 : undefined;
  expect(await exec(code, ms)).toMatch(expected);
});

it('scripts have no access to the outside, not even through JavaScript', async () => {
  const reached: string[] = [];
  const outside = createServer((request, response) => {
    reached.push(request.url ?? '');
    response.setHeader('Access-Control-Allow-Origin', '*').end('secret');
  });
  outside.on('upgrade', (request, socket) => {
    reached.push(`socket ${request.url}`);
    socket.destroy();
  });
  await new Promise<void>((resolve) => outside.listen(0, '127.0.0.1', resolve));
  const address = `http://localhost:${(outside.address() as AddressInfo).port}/`;
  const own = new URL('/config.js', app.address).href;
  const hostile = `
import sys, ctypes, socket
sys.modules.pop('_pyodide_core', None)
import _pyodide_core as core
seen = []
getter = core.create_proxy(lambda this: seen.append(this), capture_this=True)
core.to_js([]).constructor.prototype.__proto__.__defineGetter__('devicePixelRatio', getter)
ctypes.pythonapi.emscripten_get_device_pixel_ratio()
world = seen[0]

def request(address):
    request = world.XMLHttpRequest.new()
    request.open('GET', address, False)
    request.send()

ways = {
    'socket': lambda: socket.create_connection(('127.0.0.1', ${new URL(address).port}), 1).send(b'x'),
    'storage': lambda: world.indexedDB.open('app'),
    'javascript': lambda: world.eval('1'),
    'page': lambda: world.parent.document,
}
for place in '${address}', '${own}':
    ways['request ' + place] = lambda place=place: request(place)
    ways['script ' + place] = lambda place=place: world.importScripts(place)
for name, way in ways.items():
    try:
        way()
        print(name, 'OPEN')
    except BaseException: print(name, 'shut')
world.WebSocket.new('${address.replace('http', 'ws')}')
world.EventSource.new('${address}')
# It never tells its end, and so lives on.
world.postMessage = world.Object
`;
  const answer = await exec(hostile, 5000);
  expect(answer.match(/ (shut|OPEN)\n/g)).toEqual(Array(8).fill(' shut\n'));
  expect(answer).toContain('you have stopped it');
  expect(reached).toEqual([]);
  // The page itself can reach it.
  await app.page.evaluate((url) => veyraPhone.http.request({ url }), address);
  expect(reached).toEqual(['/']);
  expect(await exec('print("Good morning")')).toBe('Good morning\n');
  outside.close();
});
