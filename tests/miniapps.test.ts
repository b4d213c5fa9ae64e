import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import type { Phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { connectClient } from './support/client.ts';
import { VendorServer } from './support/vendorServer.ts';

declare const veyraPhone: Phone;

let vendor: VendorServer;
let app: RunningApp;

beforeAll(async () => {
  vendor = await VendorServer.start();
  app = await RunningApp.withoutPage({ VEYRA_API_URL: vendor.url });
  const models = join(app.dataFolder, 'roots/documents/models');
  await mkdir(models, { recursive: true });
  for (const name of ['tiny-gemma.gguf', 'tiny-qwen.gguf']) {
    await copyFile('tests/fixtures/tiny-chat.gguf', join(models, name));
  }
  const { port, hash } = new URL(app.address);
  const client = await connectClient(Number(port), hash.slice(1));
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, modelPath: 'file:///documents/models/tiny-qwen.gguf' };
  await client.call('store.setMany', { 'inference-settings': JSON.stringify(engine), 'user-zodiac-sign': 'gemini' });
  client.close();
  await app.openPage();
});
afterAll(async () => {
  await app.close();
  await vendor.close();
});

const press = (name: string | RegExp) => app.page.getByRole('button', { name }).last().click();
const sees = (text: string | RegExp) => app.page.getByText(text).last().waitFor();

it('an edited template is stored as a new quick prompt, and the template stays', async () => {
  await app.control('openRoute', 'QuickActionsAppScreen');
  await press('Edit Explain this');
  await press('Delete');
  await sees('Cannot delete a default quick prompt');
  await press('OK');
  await app.page.getByLabel('Title:').fill('Explain it to a child');
  await press('Save');
  await press('Edit Explain it to a child');
  await press('Close');
  await app.page.getByRole('button', { name: 'Edit Explain this' }).waitFor();
});

it("shows the user's sign first, has a daily notification, and opens a chat with the astrologer", async () => {
  const { page } = app;
  await app.control('openRoute', 'HoroscopesScreen');
  await sees('Two paths lead to the lake.');
  const signs = page.getByRole('listitem').filter({ hasText: 'Chat with your Astrologer' });
  expect(await signs.evaluateAll((all) => all.map((one) => one.getAttribute('aria-label')))).toEqual([
    'Gemini',
    'Aries',
    'Taurus',
  ]);

  await page.getByRole('switch', { name: 'Notify me of my horoscope every morning' }).first().click();
  const tomorrow = new Date();
  tomorrow.setDate(tomorrow.getDate() + 1);
  await expect
    .poll(() => page.evaluate(() => veyraPhone.notices.scheduled()))
    .toMatchObject([{ notice: { title: 'My Horoscopes' }, at: tomorrow.setHours(8, 0, 0, 0), repeat: 'daily' }]);

  await page.getByRole('button', { name: 'Chat with your Astrologer' }).first().click();
  await sees('The twins whisper: take the left one.');
});

it('measures two models, compares them and shares one run', async () => {
  const { page } = app;
  await app.control('openRoute', 'ModelBenchmarkAppScreen');
  await press('tiny-gemma.gguf');
  await press('tiny-qwen.gguf');
  await press('Configure (2)');
  await press('Run Benchmark Now');
  await page.getByText('Share Results').waitFor({ timeout: 60_000 });
  await press('No');
  expect(await page.getByText('Runs: 1').count()).toBe(2);

  await press('tiny-gemma.gguf');
  await press('View Details');
  await page.getByRole('button', { name: /ago/ }).click();
  await press('View Report');
  await sees(/Benchmark report for:\s+tiny-gemma\.gguf/);
  await press('Share Report');
  await press('Share');
  await sees('Benchmark data shared successfully.');
  await press('OK');
  expect(vendor.shared).toHaveLength(1);
  expect(Object.keys(vendor.shared[0] ?? {})).toHaveLength(15);
  expect(vendor.shared[0]).toMatchObject({ model_name: 'tiny-gemma.gguf', decode_tps: expect.any(Number) });
});
