import { readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, expect, it } from 'vitest';
import { RunningApp } from './support/app.ts';
import { DataServer } from './support/dataServer.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let server: DataServer;

afterEach(async () => {
  await app.close();
  await server.close();
});

const press = (name: string) => app.page.getByRole('button', { name, exact: true }).click();

it('resumes a model download after a crash, and generates a picture with the model', async () => {
  server = await DataServer.start();
  app = await RunningApp.start({ DOWNLOAD_STORE: server.url });
  const { page } = app;
  server.pauseMs = 500;
  await app.control('openRoute', 'StableDiffusionAppScreen');
  await press('Download');
  await page.getByText(/^Downloading model: /).waitFor();
  await app.killDevice();
  await pause(300);
  await app.startDevice();
  server.pauseMs = 0;
  await page.reload();
  await app.control('openRoute', 'StableDiffusionAppScreen');
  await page.getByLabel('Steps').fill('2');
  await press('Generate Image');
  await page.getByRole('button', { name: 'Save to Album' }).waitFor();
  expect(await page.getByText('Error', { exact: true }).count()).toBe(0);
});

it("generates pictures with the user's web UI server, and shows its errors", async () => {
  server = await DataServer.start();
  const webUi = await OpenAiServer.start();
  app = await RunningApp.start({ DOWNLOAD_STORE: server.url });
  const { page } = app;
  await app.control('openRoute', 'InferenceSettingsScreen');
  await page.getByRole('button', { name: /Add Custom Model.*image/ }).click();
  await page.getByRole('button', { name: /SD Web UI/ }).click();
  await page.getByLabel('Name', { exact: true }).fill('My studio');
  await press('Save');
  await page.getByText('Please enter SD WebUI API endpoint').waitFor();
  await page.getByLabel('Endpoint').fill(`${webUi.url}/sdapi/v1/txt2img`);
  await page.getByLabel('API Key').fill('k');
  await press('Save');
  await page.getByText('My studio').waitFor();
  // It keeps the focus until it has faded out.
  await page.getByRole('dialog').waitFor({ state: 'detached' });

  await app.control('openRoute', 'StableDiffusionAppScreen');
  await page.getByLabel('Prompt', { exact: true }).fill('a "red" cat');
  const picture = readFileSync('app/assets/image-models/sd15.jpg').toString('base64');
  webUi.willAnswer({ status: 200, body: JSON.stringify({ images: [picture] }) }, { status: 500, body: 'boom' });
  await press('Generate Image');
  await page.getByRole('button', { name: 'Save to Album' }).waitFor();
  expect(webUi.requests).toMatchObject([{ headers: { authorization: 'Bearer k' }, body: { prompt: 'a "red" cat' } }]);
  await press('Generate Image');
  await page.getByText('Failed to generate image: 500; boom').waitFor();
  await press('OK');

  webUi.willAnswer({ raw: [' '], staysOpen: true });
  await press('Generate Image');
  await page.getByText('Generating image...').waitFor();
  await expect.poll(() => webUi.requests.length).toBe(3);
  const asks = page.waitForEvent('dialog');
  await page.evaluate(() => void setTimeout(() => location.reload()));
  await (await asks).dismiss();
  await press('Stop');
  await page.getByText('Generating image...').waitFor({ state: 'detached' });
  await page.reload();
  await webUi.close();
});
