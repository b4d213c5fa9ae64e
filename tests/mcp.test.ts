import { afterAll, beforeAll, expect, it } from 'vitest';
import type { RunningApp } from './support/app.ts';
import { startAppWithAgents, storedAsOn } from './support/appWithAgents.ts';
import { type RunningMcpServer, startMcpServer } from './support/mcpServer.ts';
import { OpenAiServer } from './support/openAiServer.ts';

let app: RunningApp;
let model: OpenAiServer;
let server: RunningMcpServer;

beforeAll(async () => {
  [model, server] = await Promise.all([OpenAiServer.start(), startMcpServer({ token: 'my-key' })]);
  app = await startAppWithAgents(model);
});
afterAll(async () => {
  await app.close();
  await model.close();
  server.close();
});

const button = (name: string | RegExp) => app.page.getByRole('button', { name, exact: true });

it('a model calls the tool of a local server, and answers with its result', async () => {
  await app.control('openRoute', 'MCPSupportAppScreen', {});
  await app.page.getByLabel('MCP Server URL').fill(server.url);
  await app.page.getByLabel('Bearer Auth (API Key)').fill('my-key');
  await button('Discover Tools').click();
  await app.page.getByRole('checkbox', { name: 'add' }).click();
  await button('Create Agent').click();
  await button('OK').click();
  await app.page.getByRole('switch', { name: 'New Agent' }).click();
  await expect.poll(() => storedAsOn(app)).toContain('New Agent');

  await app.page.reload();
  await button(/^Veyra$/)
    .first()
    .click();
  model.willAnswer('<tool_call>{"name": "add", "arguments": {"a": 2, "b": 40}}</tool_call>', 'Together they make 42.');
  await app.page.getByPlaceholder('Type your message here').fill('How much is it together?');
  await button('Send').click();
  await app.page.getByText('Together they make 42.').first().waitFor();
  const [first, second] = model.requests.map(({ body }) => body.messages);
  expect(first[0].content).toContain('Adds two numbers.');
  expect(second.at(-1).content).toContain('42');
  expect(server.methods).toEqual(['initialize', 'tools/list', 'initialize', 'tools/call']);
});
