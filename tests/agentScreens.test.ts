import { mkdir, writeFile } from 'node:fs/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { RunningApp } from './support/app.ts';
import { storedAsOn } from './support/appWithAgents.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await RunningApp.withoutPage();
  await mkdir(`${app.dataFolder}/roots/documents/app-data/agents`, { recursive: true });
  await app.openPage();
  await app.control('openRoute', 'AgentsAppScreen', {});
});
afterAll(() => app.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const agent = (name: string) => app.page.getByRole('group', { name, exact: true });
const inAgent = (name: string, action: string) => agent(name).getByRole('button', { name: action, exact: true });
const switches = () => app.page.getByRole('switch');

async function reopen(): Promise<void> {
  await app.page.reload();
  await app.control('openRoute', 'AgentsAppScreen', {});
  await agent('Dice Roll').waitFor();
}

it('lists twenty agents, five of them off, and stores changes', async () => {
  await agent('Dice Roll').waitFor();
  expect(await switches().count()).toBe(20);
  const off = app.page.getByRole('switch', { checked: false });
  expect(await off.count()).toBe(5);
  await agent('CNN: Top Stories').getByRole('switch').click();
  await expect.poll(() => off.count()).toBe(4);
  await expect.poll(() => storedAsOn(app)).toContain('CNN: Top Stories');
  await reopen();
  expect(await off.count()).toBe(4);
});

it('an agent can be found, changed and saved; an unsaved change is restored after a reload', async () => {
  await app.page.getByPlaceholder('Search Agents').fill('number between 1 and 6');
  await expect.poll(() => switches().count()).toBe(1);
  await inAgent('Dice Roll', 'Edit').click();
  await app.page.getByPlaceholder('Agent name').fill('Lucky Dice');
  await button('Add Trigger').click();
  await app.page.getByRole('button', { name: 'Phrase', exact: true }).click();
  await app.page.getByPlaceholder('Phrase to trigger this agent').first().fill('my luck');
  await app.page.waitForTimeout(700);

  await reopen();
  await inAgent('Dice Roll', 'Edit').click();
  await button('Load').click();
  await expect.poll(() => app.page.getByPlaceholder('Agent name').inputValue()).toBe('Lucky Dice');
  await button('Save').click();
  await agent('Lucky Dice').getByText('2 triggers').waitFor();
  await inAgent('Lucky Dice', 'Duplicate').click();
  await inAgent('Lucky Dice Copy', 'Delete').click();
  await button('Delete').last().click();
  await expect.poll(() => agent('Lucky Dice Copy').count()).toBe(0);
});

it('an imported agent is switched off', async () => {
  const file = `${app.dataFolder}/theirs.json`;
  await writeFile(file, JSON.stringify({ id: '../x', name: '<b>Theirs</b>', triggers: 7, toolsData: [null, {}] }));
  const [chooser] = await Promise.all([app.page.waitForEvent('filechooser'), button('+ Add New Agent').click()]);
  await chooser.setFiles(file);
  await app.page.getByText('Import agent successful!').waitFor();
  await button('OK').click();
  expect(await agent('<b>Theirs</b>').getByRole('switch', { checked: false }).count()).toBe(1);
  await inAgent('<b>Theirs</b>', 'Edit').click();
  await app.page.getByText('Unknown Tool').waitFor();
  await button('Cancel').click();
});

it.each([
  ['AgentsAppScreen', 'CNN: Top Stories'],
  ['SettingsScreen', 'Advanced Settings'],
  ['TaskManagerAppScreen', 'LTM Summary'],
  ['TTSSettingsScreen', 'Default Voice'],
])('zoomed to twice its size, %s keeps the words of "%s" whole', async (route, label) => {
  const { page } = app;
  const size = page.viewportSize() ?? { width: 0, height: 0 };
  await page.setViewportSize({ width: 206, height: 458 });
  await app.control('openRoute', route, {});
  const words = page.getByTestId(route).getByText(label, { exact: true });
  // At most a line for each word.
  await expect.poll(async () => (await words.boundingBox())?.height ?? Number.NaN).toBeLessThan(50);
  await page.setViewportSize(size);
});
