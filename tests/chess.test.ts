import { cp, mkdir } from 'node:fs/promises';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';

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
  app.page.setDefaultTimeout(20_000);
});
afterAll(() => app.close());

const square = (name: string) => app.page.getByRole('button', { name: new RegExp(`^${name}(,|$)`) });

async function middleOf(name: string): Promise<[number, number]> {
  const { x, y, width, height } = (await square(name).boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  return [x + width / 2, y + height / 2];
}

it('plays by tap and by drag against a character who talks back', async () => {
  const { page } = app;
  await app.control('openRoute', 'ViduvuzUredaAppScreen');
  await page.getByRole('radio', { name: /^Ruby/ }).click();
  await page.getByRole('button', { name: 'Start Game' }).click();
  await square('e2').tap();
  await square('e4').tap();
  await page.getByText('Thinking...').waitFor();
  await page.getByText(/^1\.\se4\s\S+$/).waitFor();

  await page.mouse.move(...(await middleOf('g1')));
  await page.mouse.down();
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
