/*
 * Plays chess in the running app against a character whose moves and words come with a small local
 * model as the engine. The setup puts the model file into the app's data folder, stores the
 * settings, and only then opens the page and starts a game. All tests use that one page and game
 * in turn: the first makes two moves, the second goes on from there and reloads, and the third
 * measures the same board in a small window.
 */
import { cp, mkdir } from 'node:fs/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';

/**
 * The path as the app sees it. On disk the file is below "roots" in the data folder.
 */
const MODEL = '/documents/models/tiny-chat.gguf';

let app: RunningApp;

beforeAll(async () => {
  app = await RunningApp.withoutPage();
  await mkdir(`${app.dataFolder}/roots/documents/models`, { recursive: true });
  await cp('tests/fixtures/tiny-chat.gguf', `${app.dataFolder}/roots${MODEL}`);
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, modelPath: `file://${MODEL}` };
  await client.call('store.set', 'inference-settings', JSON.stringify(engine));
  client.close();
  await app.openPage();
  await app.control('openRoute', 'ViduvuzUredaAppScreen');
  await app.page.getByRole('radio', { name: /^Ruby/ }).click();
  await app.page.getByRole('button', { name: 'Start Game' }).click();
  await square('e2').waitFor();
});
afterAll(() => app.close());

/**
 * An empty square is labelled "e4", an occupied one "e4, white pawn". The pattern accepts both,
 * but not "e4 to e5".
 */
const square = (name: string) => app.page.getByRole('button', { name: new RegExp(`^${name}(,|$)`) });

async function middleOf(name: string): Promise<[number, number]> {
  const { x, y, width, height } = (await square(name).boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  return [x + width / 2, y + height / 2];
}

it('pieces can be moved by tap and by drag, and the character talks', async () => {
  const { page } = app;
  await square('e2').tap();
  await square('e4').tap();
  await page.getByText('Thinking...').waitFor();
  // Any reply of the opponent will do. Its presence also means that it is White's turn again,
  // which the drag below needs.
  await page.getByText(/^1\.\se4\s\S+$/).waitFor();

  await page.mouse.move(...(await middleOf('g1')));
  await page.mouse.down();
  // Intermediate steps make this a movement; a single jump might not be taken for a drag.
  await page.mouse.move(...(await middleOf('f3')), { steps: 5 });
  await page.mouse.up();
  await page.getByText(/^1\.\se4\s\S+ {4}2\.\sNf3$/).waitFor();
  expect(await square('f3').getAttribute('aria-label')).toBe('f3, white knight');

  await page.getByRole('button', { name: 'Send Message' }).click();
  const sheet = page.getByRole('dialog');
  await sheet.getByPlaceholder('Say something!').fill('Hello');
  await sheet.getByRole('button', { name: 'Send Message' }).click();
  await page.getByText('Game on! You first!').waitFor({ state: 'detached' });
});

it('can be played with keyboard and screen reader, and goes on after a reload', async () => {
  const { page } = app;
  // Only attached, not visible: what is meant for a screen reader needn't be seen.
  const hears = (text: string | RegExp) => page.getByText(text).waitFor({ state: 'attached' });
  const press = async (...keys: string[]) => {
    for (const key of keys) await page.keyboard.press(key);
  };
  // The opponent may still be thinking about the last move of the previous test, and its dialog
  // may still be open.
  await page.getByText('Thinking...').waitFor({ state: 'detached' });
  await page.getByRole('dialog').waitFor({ state: 'detached' });
  await square('a2').focus();
  // Selects a2, goes right and up to b3 and tries to move there. A pawn can't go diagonally to an
  // empty square.
  await press('Enter', 'ArrowRight', 'ArrowUp', 'Enter');
  await hears("a2 to b3 isn't possible");
  // Starts to listen before the keys are pressed, so that a short announcement isn't missed.
  const answer = hears(/^[a-h][1-8] to [a-h][1-8]$/);
  // The focus is still on b3: down to b2, left to a2, select, up to a3, move.
  await press('ArrowDown', 'ArrowLeft', 'Enter', 'ArrowUp', 'Enter');
  await answer;
  expect(await square('a3').getAttribute('aria-label')).toBe('a3, white pawn');

  await page.reload();
  await page.getByTestId('WelcomeScreen').waitFor();
  // The reload ends on the welcome screen, so the game has to be opened again. The pawn on a3
  // shows that it was kept.
  await app.control('openRoute', 'ViduvuzUredaAppScreen');
  await square('a3').waitFor();
  expect(await square('a3').getAttribute('aria-label')).toBe('a3, white pawn');
});

it('at a zoom of 200 % all pieces can be reached, and the words of the opponent stay whole', async () => {
  const { page } = app;
  await page.setViewportSize({ width: 206, height: 458 });
  // The board follows a frame later.
  const widthOfWords = async () => (await page.getByText('Game on! You first!').boundingBox())?.width;
  await expect.poll(widthOfWords).toBeGreaterThan(60);
  // The wheel acts where the pointer is, so that goes over the game first.
  await page.mouse.move(30, 150);
  await page.mouse.wheel(0, 400);
  const talk = await page.getByRole('button', { name: 'Send Message' }).boundingBox();
  const bottom = async () => {
    const { y = 0, height = 0 } = (await square('h1').boundingBox()) ?? {};
    return y + height;
  };
  // h1 is in the lowest row. Its lower edge has to end above the button, or the button would cover
  // it.
  await expect.poll(bottom).toBeLessThan(talk?.y ?? 0);
});
