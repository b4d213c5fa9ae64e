import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { replaceInLibraries } from './replaceInLibraries.ts';

let root: string;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'veyra-build-'));
  const files = {
    'main.js': "import 'lib'; import './Head.js';",
    'Head.js': "console.log('the app has a head');",
    'own.js': "export const Head = 'our own head';",
    'node_modules/lib/index.js': "import { Head } from './views/Head.js'; console.log(Head);",
    'node_modules/lib/views/Head.js': "export const Head = 'their head';",
  };
  await mkdir(join(root, 'node_modules/lib/views'), { recursive: true });
  for (const [name, text] of Object.entries(files)) await writeFile(join(root, name), text);
});

afterAll(() => rm(root, { recursive: true, force: true }));

async function built(replacements: Record<string, string>): Promise<string> {
  const result = await build({
    root,
    configFile: false,
    logLevel: 'silent',
    plugins: [replaceInLibraries(replacements)],
    build: { write: false, rolldownOptions: { input: join(root, 'main.js') } },
  });
  return (result as Rolldown.RolldownOutput).output[0].code;
}

it('replaces a file inside a library, and leaves the app its own of that name', async () => {
  const code = await built({ '/Head.js': join(root, 'own.js') });
  expect(code).toContain('our own head');
  expect(code).toContain('the app has a head');
  expect(code).not.toContain('their head');
});

it('a library that has renamed its file ends the build', async () => {
  await expect(built({ '/Headline.js': join(root, 'own.js') })).rejects.toThrow('/Headline.js');
});
