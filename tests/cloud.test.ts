/*
 * Drives the app through its screens against a local sign-in service and a local cloud, and checks
 * what reaches that cloud. `cloud` answers the model list and the usage with fixed data and notes
 * every other request in `asked`, which is emptied before each test. The first test ends by
 * comparing `asked` with the token and the chosen model; the second starts without these addresses
 * and expects a notice.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { RunningApp } from './support/app.ts';
import { localServer } from './support/localServer.ts';
import { CLIENT, signInService } from './support/signInService.ts';

const MODEL = { name: 'Quick Wit', description: 'Fast.', pricing: { prompt: 0, completion: 1e-6 }, messageCount: 7 };

let app: RunningApp | undefined;
let asked: { authorization?: string; model?: string }[];

beforeEach(() => {
  asked = [];
});
afterEach(() => app?.close());

/** A fake Veyra Cloud with the endpoints that the app uses. */
async function cloud(): Promise<string> {
  const { url } = await localServer(async (request, response) => {
    let body = '';
    // The body is read to its end before the path is looked at, because the last branch parses it
    // as JSON. Without a body the string stays empty, which the first two branches never touch.
    for await (const bytes of request) body += bytes;
    if (request.url === '/chat/models') response.end(JSON.stringify([{ ...MODEL, id: 'quick/wit' }]));
    else if (request.url === '/profile/info') {
      response.end(JSON.stringify({ num_imgs_generated_last_month: 3, max_img_generations_per_month: 100_001 }));
    } else {
      asked.push({ authorization: request.headers.authorization, model: JSON.parse(body).model });
      const piece = { choices: [{ delta: { content: 'Hello from the cloud' } }] };
      response.end(`data: ${JSON.stringify(piece)}\n\ndata: [DONE]\n\n`);
    }
  });
  return url;
}

it('signs in, shows the usage, and chats with a selected cloud model', async () => {
  const service = await signInService();
  app = await RunningApp.start({
    VEYRA_API_URL: await cloud(),
    AUTH0_DOMAIN: service.domain,
    AUTH0_CLIENT_ID: CLIENT,
  });
  const { page } = app;
  const press = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
  await app.control('openRoute', 'VeyraCloudScreen');
  await press('Login');
  await page.getByText('ada@example.org').waitFor();
  await page.getByText('3/unlimited image generations used this month').waitFor();

  await press(/a Veyra Cloud model selected yet/);
  await page.getByText('Veyra Cloud', { exact: true }).last().waitFor();
  await press(/^Quick Wit/);
  await page.getByText('quick/wit').waitFor();

  await app.control('openRoute', 'WelcomeScreen', {});
  await press('Tap to chat');
  await page.getByPlaceholder('Type your message here').fill('Hi');
  await press('Send');
  await page.getByText('Hello from the cloud').last().waitFor();
  // Equal lists also mean that exactly one chat request was sent. It names the model by its id
  // `quick/wit`, not by the name that the user pressed.
  expect(asked).toEqual([{ authorization: 'Bearer access-1', model: 'quick/wit' }]);
});

it('shows that no cloud is configured', async () => {
  app = await RunningApp.start();
  await app.control('openRoute', 'VeyraCloudScreen');
  await app.page.getByText('No cloud is set up').waitFor();
});
