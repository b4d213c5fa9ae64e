import { afterAll, beforeAll, expect, it } from 'vitest';
import { RunningApp } from './support/app.ts';
import { PackageIndexServer } from './support/packageIndexServer.ts';

let app: RunningApp;
let index: PackageIndexServer;

beforeAll(async () => {
  index = await PackageIndexServer.start({ 'moon-1.0': { files: { 'moon/__init__.py': 'phase = "full"' } } });
  app = await RunningApp.start({ PYTHON_INDEX_URL: index.url });
  app.page.setDefaultTimeout(20_000);
  await app.control('openRoute', 'PythonAppScreen');
});
afterAll(async () => {
  await app.close();
  index.close();
});

const button = (name: string) => app.page.getByRole('button', { name });

async function run(code?: string): Promise<void> {
  if (code !== undefined) await app.page.getByRole('textbox', { name: 'Editor' }).fill(code);
  await button('▶ Run').click();
}

it('runs a script, shows an error in red, and goes on', async () => {
  await run();
  await app.page.getByText('Hello Veyra!', { exact: true }).waitFor();
  await run('1/0');
  const error = app.page.getByText(/^> Running script\.\.\.\s+Error:[\s\S]+ZeroDivisionError: division by zero$/);
  await error.waitFor();
  expect(await error.evaluate((element) => getComputedStyle(element).color)).toBe('rgb(255, 99, 71)');
});

it('installs a package, uses it and deletes it', async () => {
  const { page } = app;
  await page.getByPlaceholder('package-name').fill('moon');
  await button('Add').click();
  await page.getByText('Successfully installed moon-1.0').waitFor();
  await run('import moon\nprint("The moon is", moon.phase)');
  await page.getByText('The moon is full', { exact: true }).waitFor();
  await button('Delete moon').first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).click();
  await page.getByText('moon', { exact: true }).waitFor({ state: 'detached' });
  expect(await page.getByText('moon-1.0.dist-info').count()).toBe(1);
});
