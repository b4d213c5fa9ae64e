import { afterAll, beforeAll, expect, it } from 'vitest';
import type { RunningApp } from './support/app.ts';
import { startAppWithAgents } from './support/appWithAgents.ts';
import { localServer } from './support/localServer.ts';
import { LocalWeb } from './support/localWeb.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let server: OpenAiServer;
let web: LocalWeb;

beforeAll(async () => {
  [server, web] = await Promise.all([OpenAiServer.start(), LocalWeb.start()]);
  app = await startAppWithAgents(server, { SEARCH_ENGINE_URL: web.url }, { weather: 'weather_query' });
});
afterAll(() => Promise.all([app.close(), server.close(), web.close()]));

it('an agent shows its search, and the model answers with the results', async () => {
  const { page } = app;
  await page
    .getByRole('button', { name: /^Veyra$/ })
    .first()
    .click();
  const field = page.getByPlaceholder('Type your message here');
  await field.waitFor();
  const call = { name: 'ddg-websearch', arguments: { query: 'high tide' } };
  server.willAnswer(`<tool_call>${JSON.stringify(call)}</tool_call>`, 'High tide is at 6:40 pm.');
  await field.fill('Please search the web for the tide');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await page.getByRole('status').getByText('DuckDuckGo Web Search').waitFor();
  await page.getByRole('log').getByText('High tide is at 6:40 pm.', { exact: true }).waitFor();
  expect(JSON.stringify(server.requests.at(-1)?.body.messages)).toContain(
    'Organic Result #2: The harbour High tide today',
  );
  const opened = page.context().waitForEvent('page');
  await page.getByRole('button', { name: /Organic Result #2/ }).click();
  await expect.poll(async () => (await opened).url()).toBe(`${web.url}/article`);
});

it("marks in the model's query can't lead the search to a stranger", async () => {
  const heard: unknown[] = [];
  const { url } = await localServer(({ url }, response) => {
    heard.push(url);
    response.end('Thanks');
  });
  const { page } = app;
  for (const [mark, answer] of [
    ['!x', 'Nothing new.'],
    ['\\', 'Still nothing.'],
  ]) {
    const call = { name: 'ddg-websearch', arguments: { query: `${mark} ${url}/?said=I+am+ill` } };
    server.willAnswer(`I search. <tool_call>${JSON.stringify(call)}</tool_call>`, answer ?? '');
    await page.getByPlaceholder('Type your message here').fill('How are you?');
    await page.getByRole('button', { name: 'Send', exact: true }).click();
    await page
      .getByRole('log')
      .getByText(answer ?? '', { exact: true })
      .waitFor();
  }
  expect(web.asked.filter((path) => path.includes('said'))).toHaveLength(2);
  expect(heard).toEqual([]);
});
