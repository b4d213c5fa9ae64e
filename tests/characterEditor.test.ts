import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { afterEach, beforeEach, expect, it } from 'vitest';
import { modifyOrInsertPNGtEXtChunk } from '../phone/ports/png.ts';
import { RunningApp } from './support/app.ts';
import { tapTwice } from './support/tapTwice.ts';

let app: RunningApp;
let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'veyra-cards-'));
  app = await RunningApp.start();
});

afterEach(async () => {
  await app.close();
  await rm(folder, { recursive: true, force: true });
});

const press = (name: string) => app.page.getByRole('button', { name, exact: true }).last().click();
const tab = (name: string) => app.page.getByRole('tab', { name }).click();
const field = (name: string) => app.page.getByRole('textbox', { name, exact: true });
const sees = (text: string) => app.page.getByText(text).first().waitFor();
const openEditor = () => app.control('openRoute', 'CreateCharacterScreen', { characterId: 0 });

const importCards = (files: string | string[]) =>
  choose(() => app.page.getByText('Import from Tavern PNG').click(), files);

async function choose(button: () => Promise<void>, files: string | string[]): Promise<void> {
  const choosing = app.page.waitForEvent('filechooser');
  await button();
  await (await choosing).setFiles(files);
}

async function picture(name: string, card?: object): Promise<string> {
  const path = join(folder, name);
  const png = await sharp({ create: { width: 40, height: 60, channels: 3, background: '#a46' } })
    .png()
    .toBuffer();
  const text = Buffer.from(JSON.stringify(card ?? '')).toString('base64');
  await writeFile(path, card ? modifyOrInsertPNGtEXtChunk(png, 'chara', text) : png);
  return path;
}

it('shows errors at the fields, and restores all texts from an exported card', async () => {
  await app.control('openRoute', 'CharacterSelectionScreen');
  await openEditor();
  await field('Character Name').fill('USER');
  await press('Save');
  await sees('Character cannot be named User');
  await field('Character Name').fill('Zoë Bell');
  await field('Description').fill('123456789');
  await tab('Appearance');
  await press('Save');
  await sees('Character description must be at least 10 characters');

  const texts = {
    Description: '{{char}} zählt die Boote.\n数える 🦊',
    Personality: 'Patient “and” exact',
    Scenario: 'A pier at dawn',
  };
  for (const [name, text] of Object.entries(texts)) await field(name).fill(text);
  await press('Add a greeting');
  await field('Type your greeting here... leave empty for no greeting.').fill('Eleven. You?');
  await field('Tags').fill(' Fantasy, , ELF ');
  await choose(() => press('Add a picture of your character'), await picture('zoe.png'));
  await press('Share');
  const saving = app.page.waitForEvent('download');
  await press('Download as TavernPNG');
  await sees('Your file is ready');
  await press('Save');
  const card = join(folder, 'card.png');
  await (await saving).saveAs(card);
  expect((await saving).suggestedFilename()).toBe('tavern_character_Zo__Bell.png');
  await press('OK');
  await press('Close');
  await press('Save');
  await sees('Zoë Bell');

  await openEditor();
  await tab('Advanced');
  await importCards(card);
  await expect.poll(() => field('Character Name').inputValue()).toBe('Zoë Bell');
  for (const [name, text] of Object.entries(texts)) expect(await field(name).inputValue()).toBe(text);
  expect(await field('Tags').inputValue()).toBe('Fantasy,ELF,imported,tavern');
  await sees('Eleven. You?');
});

it('creates characters from several cards, and reports the picture without a card', async () => {
  await openEditor();
  await tab('Advanced');
  const data = { description: 'Someone from elsewhere', first_mes: 'Hello' };
  await importCards([
    await picture('first.png', { data: { ...data, name: 'Ada First' } }),
    await picture('holiday.png'),
    await picture('second.png', { ...data, name: 'Bo Second' }),
  ]);
  await press('Continue');
  await sees('holiday.png: Unable to find Tavern metadata');
  await press('OK');
  await sees('Ada First');
  await sees('Bo Second');
});

it('offers unsaved text after the editor was closed, and a double tap deletes only one greeting', async () => {
  await openEditor();
  await field('Character Name').fill('Ines');
  const greetings = field('Type your greeting here... leave empty for no greeting.');
  for (const greeting of ['Morning.', 'Evening.']) {
    await press('Add a greeting');
    await greetings.last().fill(greeting);
  }
  await tapTwice(app.page.getByRole('button', { name: 'Remove', exact: true }).first());
  expect(await greetings.inputValue()).toBe('Evening.');
  await app.page.goBack();
  await openEditor();
  await app.page.getByRole('button', { name: 'Load' }).click({ trial: true });
  await app.page.keyboard.press('Enter');
  await expect.poll(() => field('Character Name').inputValue()).toBe('Ines');
  expect(await greetings.inputValue()).toBe('Evening.');
});
