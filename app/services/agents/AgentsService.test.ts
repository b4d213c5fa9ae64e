import { beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { intentModel } from '../../../tests/support/intentModel.ts';
import { AGENTS_PATH } from '../../config/folders.ts';
import type { AgentExecutionContext } from '../chat/context/contextSources.ts';
import { sleep } from '../utils/values.ts';
import type { AgentData } from './AgentData.ts';
import { AgentsService } from './AgentsService.ts';
import type { ITool } from './tools/ITool.ts';

const alerts = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
const MODEL = intentModel({ alarm: 'alarm_set', groceries: 'lists_createoradd', weather: 'weather_query' });

beforeEach(async () => {
  vi.useRealTimers();
  alerts.mockClear();
  await phone.files.delete(AGENTS_PATH);
  await phone.files.makeFolder(AGENTS_PATH);
  for (const [name, bytes] of Object.entries(MODEL)) await phone.files.writeBytes(`${AGENTS_PATH}/${name}`, bytes);
});

const context = (more: Partial<AgentExecutionContext> = {}): AgentExecutionContext => ({
  chatHistory: [],
  abortSignal: null,
  is_output: false,
  is_voice_mode: false,
  characterId: 'veyra',
  sessionId: 'session',
  ...more,
});

const tool = (toolId: string, parameters: ITool['parameters'] = {}, ai_decides_input = false): ITool => ({
  toolId,
  parameters,
  ai_decides_input,
  name: '',
  description: '',
  icon: '',
});

const agent = (id: string, more: Partial<AgentData> = {}): AgentData => ({
  id,
  name: id,
  description: '',
  version: 1,
  enabled: true,
  triggers: [],
  toolsData: [],
  ...more,
});

/** Without agents by default. */
async function open(agents: AgentData[] = [], ids = agents.map(({ id }) => id)) {
  for (const one of agents) await AgentsService.saveAgentData(one);
  return AgentsService.createInstance(async () => '', ids);
}

/** What the model gets of a text, and the names of the agents at work. */
async function say(service: AgentsService, text: string, more?: Partial<AgentExecutionContext>) {
  const names: string[] = [];
  const results = await service.run(text, context(more), (status) => {
    const [, name] = /^Starting agent (.*)\.\.\.$/.exec(status) ?? [];
    if (name) names.push(name);
  });
  return { names, results, output: results.at(-1)?.output, grammar: results.at(-1)?.grammar };
}

const call = (name: string, given: object) => `<tool_call>${JSON.stringify({ name, arguments: given })}</tool_call>`;

test('The app brings twenty agents, five of them off. What the user made of one counts until a newer comes', async () => {
  const all = await AgentsService.loadAllAgentsData();
  expect(all).toHaveLength(20);
  expect(all.filter(({ enabled }) => !enabled).map(({ id }) => id)).toEqual([
    ...['cnn-topstories', 'ddg-newssearch', 'fox-topstories'],
    ...['hf-mcp-client', 'veyra-introspection'],
  ]);

  await AgentsService.saveAgentData(agent('set-alarm', { enabled: false }));
  await AgentsService.saveAgentData(agent('send-sms'));
  await phone.files.writeText(`${AGENTS_PATH}/broken.json`, '{"name": "No id"}');
  alerts.mockResolvedValueOnce(1);
  const changed = await AgentsService.loadAllAgentsData();
  expect(changed).toHaveLength(20);
  expect(changed[0]).toMatchObject({ id: 'set-alarm', enabled: false });
  expect(changed.find(({ id }) => id === 'send-sms')?.toolsData).toHaveLength(1);
  expect(alerts.mock.calls[0]?.[1]).toContain("from broken.json: Failed to load agent: missing 'id' field");
  // The user had it deleted.
  await vi.waitFor(async () => expect(await phone.files.exists(`${AGENTS_PATH}/broken.json`)).toBe(false));

  await AgentsService.deleteAgentData('set-alarm');
  expect((await AgentsService.loadAllAgentsData()).find(({ id }) => id === 'set-alarm')?.enabled).toBe(true);
  for (const id of ['../evil', 'a/b', '..', '']) {
    await expect(AgentsService.saveAgentData(agent(id))).rejects.toThrow("can't name");
    await expect(AgentsService.deleteAgentData(id)).rejects.toThrow("can't name");
  }
});

test('Of the agents that a message concerns, the most particular acts', async () => {
  const service = await AgentsService.createInstance(async () => '');
  const evening = new Date(2027, 0, 1, 20, 30);
  vi.useFakeTimers({ now: evening, toFake: ['Date'] });
  for (const [text, names] of [
    ['Please roll a dice', ['Dice Roll']],
    ['Set an alarm for tomorrow at 7 am', ['Set Alarm']],
    ['set a TIMER for ten minutes at 9 pm', ['Set Timer']],
    ['My iPhone broke, and my ipad too', []],
    ['I need groceries', ['Detect Intent: Create Note']],
    ['I need groceries tomorrow', []],
    ['Hello', []],
  ] as const) {
    expect([text, (await say(service, text)).names]).toEqual([text, names]);
  }
  const { output } = await say(service, 'Please roll a dice');
  expect(output).toMatch(/^\{\{char}} rolls a dice and gets [1-6]\.$/);
  await service.dispose();
});

test.each([
  ['Set an alarm for tomorrow at 7 am', new Date(2027, 0, 2, 7)],
  ['Set an alarm for 7 am', new Date(2027, 0, 2, 7)],
  ['Set an alarm for Friday at 9 am', new Date(2027, 0, 8, 9)],
])('"%s", said on a Friday evening, rings when it should', async (text, at) => {
  vi.useFakeTimers({ now: new Date(2027, 0, 1, 20, 30), toFake: ['Date'] });
  const service = await open([], ['set-alarm']);
  const asked = await say(service, text);
  expect(asked.output).toContain('call the tool "Set Alarm" (id: set-alarm)');
  expect(asked.grammar).toContain('tooljson ::= "{\\"name\\": \\"set-alarm\\", \\"arguments\\": " argsjson "}"');

  expect((await say(service, call('set-alarm', { name: '"Up"' }), { is_output: true })).output).toBe('');
  const scheduled = await phone.notices.scheduled();
  const alarms = scheduled.filter(({ notice }) => notice.title === 'Up');
  expect(alarms).toEqual([expect.objectContaining({ at: at.getTime() })]);
  expect(alarms[0]?.notice.channelId).toBe('veyra-events');
  for (const { notice } of scheduled) await phone.notices.cancel(notice.id);
});

test('A call of the model is carried out once, whoever else would do it, and not from within code', async () => {
  const createNote = vi.spyOn(phone.AgentOSIntegrations, 'createNote').mockResolvedValue();
  const note = call('create-note', { note_name: 'Milk', note_content: 'Two bottles' });
  const service = await open([], ['veyra-introspection']);
  await say(service, note, { is_output: true });
  await say(service, `You could write:\n\`\`\`\n${note}\n\`\`\``, { is_output: true });
  expect(createNote.mock.calls).toEqual([['Milk', 'Two bottles']]);

  // Its result reaches the agent, and through it the model.
  const { names, output } = await say(service, call('EVAL', { code: '6 * 7' }), { is_output: true });
  expect([names, output]).toEqual([[], '42']);
  expect((await say(service, call('eval', { code: '6 * 7' }), { is_output: true })).results).toHaveLength(2);
  await expect(say(service, '<tool_call>{"name"</tool_call>')).rejects.toThrow("can't be read");
  expect((await say(service, call('somewhere-else', {}))).results).toEqual([]);
});

test('A chain waits for the model where it must fill in a call, and then goes on', async () => {
  const chain = agent('chain', {
    triggers: [{ type: 'on_phrase', data: { phrase: 'count' }, exclusivity: 'AND' }],
    toolsData: [
      tool('provide-context', { context: 'Found: {{input}}' }),
      tool('eval', { code: 'The sum' }, true),
      tool('provide-context', { context: '{{input}} <status>{{input}}</status>{{short_term_memory}}' }),
    ],
  });
  const service = await open([chain]);
  const asked = await say(service, 'Count it');
  expect(asked.output).toMatch(/^Found: Count it\n\n\{\{char}} should call the tool "Eval"/);
  expect((await say(service, call('eval', { code: '1 + 1' }), { is_output: true })).output).toBe('2');
  expect((await say(service, 'Thanks, that is all')).names).toEqual([]);
  await say(service, 'count');
  expect((await say(service, call('eval', { code: '3' }), { is_output: true })).output).toBe('3 2');
});

test('A text that only begins its marks is passed on at once', async () => {
  const echo = agent('echo', {
    triggers: [{ type: 'on_phrase', data: { phrase: 'status' }, exclusivity: 'AND' }],
    toolsData: [tool('provide-context', { context: '{{input}}' })],
  });
  const marks = '<status>'.repeat(500_000);
  expect((await say(await open([echo]), marks)).output).toBe(marks);
}, 10_000);

test('A stop ends the chain, and nothing goes to the model', async () => {
  const stop = new AbortController();
  const evaluate = vi.spyOn(phone.evaluator, 'run');
  const chain = agent('slow', { toolsData: [tool('wait', { timeMs: '60000' }), tool('eval', { code: '1' })] });
  chain.triggers = [{ type: 'on_voice_mode', exclusivity: 'AND' }];
  const service = await open([chain]);
  const running = say(service, 'Wait for it', { abortSignal: stop.signal, is_voice_mode: true });
  await sleep(20);
  stop.abort();
  expect((await running).results).toEqual([]);
  expect(evaluate).not.toHaveBeenCalledWith('1');
});

test('A failing tool becomes a word to the model; an agent whose tool does not exist is left out', async () => {
  const always = { triggers: [{ type: 'on_regex', data: { regex: '.' }, exclusivity: 'OR' as const }] };
  const service = await open([
    agent('odd', { ...always, toolsData: [tool('does-not-exist')] }),
    agent('broken', { ...always, toolsData: [tool('wait', { timeMs: 'long' }), tool('eval', { code: '1' })] }),
  ]);
  expect(alerts.mock.calls).toEqual([['Error loading agent', expect.stringContaining('does-not-exist')]]);
  const { output } = await say(service, 'Hello there');
  expect(output).toMatch(/^\{\{char}} encountered an error running tool Wait\. .* Let \{\{user}} know/);
});

test('The model hears of tools only while an agent offers them', async () => {
  const none = await open([], ['dice-roll']);
  expect([none.getSystemPrompt(), await none.getGrammar()]).toEqual(['', null]);
  const offering = await open(
    [
      agent('kind', { systemPrompt: 'Be kind.' }),
      agent('typo', { triggers: [{ type: 'on_mcp_tool', data: { tool_json: '{"name":' }, exclusivity: 'OR' }] }),
    ],
    ['kind', 'typo', 'veyra-introspection', 'hf-mcp-client'],
  );
  const prompt = offering.getSystemPrompt();
  expect(prompt).toMatch(/^Be kind\.\n\n# Tools\n\nYou may call/);
  expect(prompt).toContain('{"name":"veyra-apps-info","description":"Input: none;');
  expect(prompt).toContain('{"name":"model_search",');
  expect(await offering.getGrammar()).toContain('model_search');
});

test('Dice, note and alarm take less than 50 ms', { retry: 3 }, async () => {
  const service = await AgentsService.createInstance(async () => '');
  const texts = [
    ['Please roll a dice', false],
    [call('create-note', { note_name: 'a', note_content: 'b' }), true],
    ['Set an alarm for 7 am', false],
    [call('set-alarm', { name: 'Alarm' }), true],
  ] as const;
  for (const [text, is_output] of texts) await say(service, text, { is_output });
  for (const [text, is_output] of texts) {
    const begun = performance.now();
    await say(service, text, { is_output });
    expect(performance.now() - begun).toBeLessThan(50);
  }
});
