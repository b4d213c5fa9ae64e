import { afterAll, beforeAll, expect, it } from 'vitest';
import { RunningApp } from './support/app.ts';

let app: RunningApp;

beforeAll(async () => {
  app = await RunningApp.start();
});
afterAll(() => app.close());

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const field = (name: string) => app.page.getByRole('textbox', { name, exact: true });
const sees = (text: string) => app.page.getByText(text).first().waitFor();

async function addCharacter(at: number, name: string, description: string): Promise<void> {
  await button('Add Character').click();
  await field('Name').nth(at).fill(name);
  await field('Character description').nth(at).fill(description);
}

it('a scene with two characters of its own is created and listed', async () => {
  await app.control('openRoute', 'RoleplayScreen');
  await app.page.getByRole('tab', { name: 'Mine' }).click();
  await button('Create One!').click();
  await field('Scene Name').fill('Tavern');
  await app.page.getByPlaceholder('Describe your scene here').fill('Rain drums on the roof of the last tavern.');
  await button('Switch character mode').click();
  await button('OK').click();
  await addCharacter(0, 'Anna', 'A warm innkeeper.');
  await button('Save').click();
  await sees('You must have at least 2 characters in the scene');
  await addCharacter(1, 'Boris', 'A gambler.');
  await button('Save').click();
  await sees('Characters: 2');
  await app.page.reload();
  await app.control('openRoute', 'RoleplayScreen');
  await sees('Characters: 2');
});

it('a template becomes a scene with characters of the library', async () => {
  await app.page.getByRole('tab', { name: 'Templates' }).click();
  await button('Edit The Light').click();
  expect(await field('Scene Name').inputValue()).toBe('The Light');
  for (const name of ['Ryu', 'Hana']) {
    await button('Add Participant').click();
    await app.page.getByRole('radio', { name }).click();
    await app.page.getByRole('button', { name: `Remove ${name}` }).waitFor();
  }
  await button('Save').click();
  await button('Delete The Light').click();
  await button('Delete').click();
  await button('Delete The Light').waitFor({ state: 'detached' });
  await sees('Tavern');
});
