import { expect, test } from 'vitest';
import { runTool } from '../../../../tests/support/runTool.ts';
import { createTool } from './createTool.ts';
import { findToolById, TOOLS } from './TOOLS.ts';

const record = (toolId: string) => ({ ...TOOLS[0], toolId, parameters: {} }) as (typeof TOOLS)[number];

test('every tool of the catalogue can be built, and takes its names from there', () => {
  for (const { toolId, name } of TOOLS) {
    const tool = createTool({ ...record(toolId), name: '' }, async () => '');
    expect([tool.toolId, tool.name]).toEqual([toolId, name]);
  }
  expect(() => createTool(record('constructor'), async () => '')).toThrow('CreateTool: unknown toolId: constructor');
});

test.each([
  ['{{match$1}}{{match$10}}{{match$0}}', 'b{{match$10}}a'],
  ['{{input}} and {{input}}', '$& and $&'],
  ['{{short_term_memory}}|{{user}}', 'yesterday|{{user}}'],
])('"%s" is filled in literally', async (context, filled) => {
  const { output } = await runTool(
    'provide-context',
    { context },
    {
      previous: { output: '$&' },
      trigger: { regexMatches: ['a', 'b'] },
      context: { shortTermMemory: 'yesterday' },
    },
  );
  expect(output).toBe(filled);
});

test('a grammar is handed on until a tool sets its own', async () => {
  const previous = { output: 'text', grammar: 'old' };
  expect(await runTool('provide-context', { context: 'x' }, { previous })).toMatchObject({
    output: 'x',
    grammar: 'old',
  });
  const structured = await runTool('structure-output', { grammar: 'root ::= "{{input}}"' }, { previous });
  expect(structured).toMatchObject({ output: 'text', grammar: 'root ::= "text"' });
});

test('a call of the model runs by id or name, with its values as they are', async () => {
  const call = (name: string, given: unknown) =>
    runTool('veyra-tool-call', { tool_json: JSON.stringify({ name, arguments: given }) });
  expect(await call('eval', { code: '6 * 7' })).toMatchObject({
    output: '42',
    reports: ['Executing Veyra tool: Eval...', 'Running "eval" on input: 6 * 7', 'Finished "eval".'],
  });
  expect((await call('provide context', { context: 7 })).output).toBe('7');
  expect(findToolById('eval')?.parameters.code).toMatch(/^The JavaScript code/);
});

test('failures name the tool, and the call around it', async () => {
  const call = (tool_json: string) => runTool('veyra-tool-call', { tool_json });
  const failures = {
    '': "Tool veyra-tool-call requires the 'tool_json' parameter.",
    '{"name": "Web-Scraper"}': 'Unable to find a valid Veyra Tool for the input data: {"name": "Web-Scraper"}.',
    '{"name": "wait"}':
      "WaitTool: Error executing tool: Tool wait requires the 'timeMs' parameter that is a valid number.",
    null: 'Unable to find a valid Veyra Tool for the input data: null.',
  };
  for (const [json, cause] of Object.entries(failures)) {
    await expect(call(json)).rejects.toThrow(`VeyraToolCallTool: Error executing tool: ${cause}`);
  }
});

test('a failure quotes no more than can be read, however much a server sends', async () => {
  const call = runTool('veyra-tool-call', { tool_json: JSON.stringify({ name: 'x'.repeat(1_000_000) }) });
  const { message } = await call.catch((error) => error);
  expect(message).toMatch(/^VeyraToolCallTool: .*xxx\.\.\.$/);
  expect(message.length).toBeLessThan(2000);
});

test('a stop ends a tool at once, and nothing is reported behind it', async () => {
  const stop = new AbortController();
  const context = { abortSignal: stop.signal };
  const waiting = runTool('wait', { timeMs: '60000ms' }, { context });
  setTimeout(() => stop.abort(), 20);
  const started = Date.now();
  await expect(waiting).rejects.toThrow('WaitTool: Error executing tool: It was stopped');
  await expect(runTool('provide-context', { context: 'x' }, { context })).rejects.toThrow('stopped');
  expect(Date.now() - started).toBeLessThan(10_000);
});

test('a value that still says what the parameter means has not been given', async () => {
  const { name, parameters } = findToolById('create-note') ?? { name: '', parameters: {} };
  await expect(runTool('create-note', { ...parameters, note_name: 'Milk' })).rejects.toThrow(
    "requires 'note_name' and",
  );
  const record = { toolId: 'create-note', name, description: '', icon: '', parameters };
  expect(createTool({ ...record, ai_decides_input: true }, async () => '').parameters).toEqual(parameters);
});
