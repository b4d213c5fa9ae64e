import { afterAll, beforeAll, it } from 'vitest';
import { DEFAULT_INFERENCE_SETTINGS } from '../app/models/User.ts';
import { phone } from '../phone/ports/phone.ts';
import { RunningApp } from './support/app.ts';
import { OpenAiServer } from './support/openAiServer.ts';
import { RemotePhone } from './support/RemotePhone.ts';

const HILL = {
  name: 'The Hollow Hill',
  first_message: 'The path ends at a warm stone door.',
  characters: [{ name: 'Mira' }, { name: 'Oswin' }],
};

let app: RunningApp;
let server: OpenAiServer;

beforeAll(async () => {
  server = await OpenAiServer.start();
  app = await RunningApp.withoutPage();
  await new RemotePhone(app).connect();
  const engine = { ...DEFAULT_INFERENCE_SETTINGS, type: 'openai', modelPath: server.chatEndpoint, apiModel: 'test' };
  await phone.store.set('inference-settings', JSON.stringify(engine));
  await phone.files.makeFolder('/documents/app-data/dnd/hill');
  await phone.files.writeText('/documents/app-data/dnd/hill/campaign.json', JSON.stringify(HILL));
  await app.openPage();
});
afterAll(async () => {
  await app.close();
  await server.close();
});

const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const hears = (text: string) => app.page.getByRole('log').getByText(text, { exact: true }).waitFor();

it('a campaign from a file can be played, goes on after a reload, and asks before it is closed', async () => {
  const { page } = app;
  await app.control('openRoute', 'DnDScreen');
  await page.getByText('2 Player(s)').waitFor();
  await page.getByText(HILL.name).click();
  await hears(HILL.first_message);
  for (let round = 1; round <= 5; round++) {
    server.willAnswer(`It opens ${round} times.`, `Oswin: I hum tune ${round}.`, `Echo ${round} answers.`);
    await page.getByPlaceholder('Type your message here').fill(`I knock ${round} times.`);
    await button('Send').click();
    for (const line of [`I knock ${round} times.`, `I hum tune ${round}.`, `Echo ${round} answers.`]) await hears(line);
  }
  // A line is stored at its end.
  await page.getByText('Stop', { exact: true }).waitFor({ state: 'detached' });
  await page.reload();
  await page.getByTestId('WelcomeScreen').waitFor();
  await app.control('openRoute', 'DnDScreen');
  await hears('Echo 5 answers.');
  await page.goBack();
  await page.getByText("This game isn't saved. Leave it?").waitFor();
  await button('Cancel').click();
  await hears('Echo 5 answers.');
  await button('Back').click();
  await button('OK').click();
  await page.getByText('DnD Campaigns').waitFor();
});
