import { writeFile } from 'node:fs/promises';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest';
import { AGENTS_PATH } from '../app/config/folders.ts';
import type { RunningApp } from './support/app.ts';
import { startAppWithAgents } from './support/appWithAgents.ts';
import { type RunningMcpServer, startMcpServer } from './support/mcpServer.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let model: OpenAiServer;
let sums: RunningMcpServer;
const posted: string[] = [];
const web = createServer(async (request, response) => {
  let body = '';
  for await (const part of request.setEncoding('utf8')) body += part;
  posted.push(`${request.url} ${request.headers.authorization} ${body}`);
  response.end(`Entry ${posted.length}`);
});

const KEY = 'my-secret-key';
const button = (name: string) => app.page.getByRole('button', { name, exact: true });
const field = () => app.page.getByPlaceholder('Type your message here');
const asked = () => JSON.stringify(model.requests.map(({ body }) => body));

async function addAgent(id: string, trigger: object, tool: object): Promise<void> {
  const data = { id, name: id, triggers: [{ exclusivity: 'OR', ...trigger }], toolsData: [tool] };
  await writeFile(`${app.dataFolder}/roots${AGENTS_PATH}/${id}.json`, JSON.stringify(data));
}

const phrase = (text: string) => ({ type: 'on_phrase', data: { phrase: text } });

beforeAll(async () => {
  await new Promise<void>((done) => web.listen(0, '127.0.0.1', done));
  [model, sums] = await Promise.all([OpenAiServer.start(), startMcpServer({ token: KEY })]);
  app = await startAppWithAgents(model);
  const url = `http://127.0.0.1:${(web.address() as AddressInfo).port}`;
  const headers = JSON.stringify({ Authorization: KEY });
  const post = {
    toolId: 'http-request',
    parameters: { url: `${url}/log`, method: 'POST', headers, body: '{"said": "{{input}}"}' },
  };
  await addAgent('Diary', phrase('diary'), post);
  const described = { ...post.parameters, url: `${url}/list?of={{match$0}}`, body: 'What to buy' };
  await addAgent('Shopping', phrase('shopping list'), { ...post, ai_decides_input: true, parameters: described });
  const call = { url: sums.url, bearer_token: KEY, tool_json: 'The call of "add" with its arguments a and b' };
  await addAgent('Sums', phrase('add up'), { toolId: 'mcp-tool-call', ai_decides_input: true, parameters: call });
  await addAgent('Echo', { type: 'on_datetime' }, { toolId: 'provide-context', parameters: { context: 'Be kind.' } });
});
afterAll(async () => {
  await app.close();
  await model.close();
  sums.close();
  web.close();
});

async function openChat(): Promise<void> {
  await app.page.reload();
  await button('Veyra').first().click();
  await field().waitFor();
}

beforeEach(async () => {
  posted.length = 0;
  model.reset();
  await openChat();
});

async function send(text: string, ...answers: Parameters<OpenAiServer['willAnswer']>): Promise<void> {
  model.willAnswer(...answers);
  await field().fill(text);
  await button('Send').click();
}

const shows = (text: string) => app.page.getByRole('log').getByText(text).last().waitFor();
const allow = () => app.page.getByRole('dialog').getByRole('button', { name: 'Allow' }).click();

/** The first request fails. Then the message is sent again, as it was. */
async function sendTwice(text: string, ...answers: string[]): Promise<void> {
  await send(text, { status: 404, body: 'Gone' });
  await button('OK').click();
  await button('Edit and send again').click();
  await expect.poll(() => field().inputValue()).toBe(text);
  model.willAnswer(...answers);
  await button('Send').click();
}

it('a message that was not sent, and is sent again, posts once and sets one timer', async () => {
  const sending = sendTwice('Dear diary, "tea" was good', 'I wrote it down.');
  await allow();
  await sending;
  await shows('I wrote it down.');
  expect(posted).toEqual([`/log ${KEY} {"said": "Dear diary, \\"tea\\" was good"}`]);
  expect(model.requests.map(({ body }) => body.messages.at(-1).content)).toEqual(
    Array(2).fill(expect.stringContaining('[Entry 1]')),
  );

  // The same after the chat was closed meanwhile.
  await openChat();
  await send('Set a timer for 50 minutes', { status: 404, body: 'Gone' });
  await button('OK').click();
  await app.page.reload();
  await app.page.getByText('Set a timer for 50 minutes').first().click();
  await expect.poll(() => field().inputValue()).toBe('Set a timer for 50 minutes');
  model.willAnswer('It runs.');
  await button('Send').click();
  await shows('It runs.');
  // Screen readers hear the card's words in one sentence.
  expect(await app.page.getByText('Timer set by Veyra', { exact: true }).count()).toBe(1);
});

it('the model writes what a request or a call says, and the agent adds address and key', async () => {
  await sendTwice(
    'Put tea & milk on my shopping list',
    '<tool_call>{"name": "http-request", "arguments": {"body": "Tea"}}</tool_call>',
    'It is on the list.',
  );
  await allow();
  await shows('It is on the list.');
  expect(posted).toEqual([`/list?of=shopping%20list ${KEY} Tea`]);
  const call = JSON.stringify({ name: 'add', arguments: { a: 2, b: 40 } });
  await send(
    'Please add up 2 and 40',
    `<tool_call>${JSON.stringify({ name: 'mcp-tool-call', arguments: { tool_json: call } })}</tool_call>`,
    'They are 42.',
  );
  await allow();
  await shows('They are 42.');
  expect(sums.methods.filter((method) => method === 'tools/call')).toHaveLength(1);
  expect(asked()).not.toMatch(/my-secret-key|127\.0\.0\.1/);
});

it('a reply that names a day is not answered by an agent that waits for days', async () => {
  await send('Good morning', 'See you tomorrow at 7 am.');
  await shows('See you tomorrow at 7 am.');
  await button('Send').waitFor();
  await app.page.waitForTimeout(500);
  expect(model.requests).toHaveLength(1);
});
