import { expect, test } from 'vitest';
import { grammarAllows } from '../../../../tests/support/grammarAllows.ts';
import type { ITool } from '../tools/ITool.ts';
import { findToolById } from '../tools/TOOLS.ts';
import { allowCalls, forceCall } from './callGrammars.ts';

const call = (name: string, given: unknown) =>
  `<tool_call>{"name": "${name}", "arguments": ${JSON.stringify(given)}}</tool_call>`;

const ADD = {
  name: 'add',
  inputSchema: {
    type: 'object',
    required: ['a', 'b'],
    properties: {
      a: { type: 'number' },
      b: { type: 'integer' },
      how: { enum: ['fast', 'well'] },
      more: { type: 'array', items: { type: 'object', properties: { on: { type: 'boolean' } } } },
      any: {},
    },
  },
};

test.each([
  ['If a < b, write <b>a</b>. <<tool_call <tool', true],
  ['<think>I could call something.</think> Hello!', true],
  [`Sure! ${call('create-note', { note_name: 'Milk', note_content: 'Two "big"\nbottles' })} Done.`, true],
  ['<tool_call>\n{"name": "veyra-apps-info", "arguments": {}}\n</tool_call>', true],
  [call('create-note', { note_name: 'Milk', note_content: '' }), false],
  [call('create-note', { note_name: 'Milk' }), false],
  [call('create-event', { event_name: 'Tea', event_details: 'At home' }), true],
  [call('make-tea', {}), false],
  ['I would write <tool_call> then', false],
  ['<tool_call>{"name": "veyra-apps-info"}</tool_call>', false],
  [call('add', { a: -1.5, b: 2 }), true],
  [call('add', { a: 1, b: 2, how: 'well', more: [{ on: true }, {}], any: { x: [1, 'y'] } }), true],
  [call('add', { a: '1', b: 2 }), false],
  [call('add', { a: 1, b: 2, how: 'badly' }), false],
])('A model that is offered tools may write %j: %s', async (text, isAllowed) => {
  expect(await grammarAllows(await allowCalls([ADD]), text)).toBe(isAllowed);
});

test.each([
  [{ query: 'cats' }, true],
  [{ query: '' }, false],
  [{ query: '  ' }, false],
  [{}, false],
])('A model that must search may write %j: %s', async (given, isAllowed) => {
  const grammar = await forceCall(findToolById('ddg-websearch') as ITool);
  expect(await grammarAllows(grammar, call('ddg-websearch', given))).toBe(isAllowed);
  expect(await grammarAllows(grammar, `Sure! ${call('ddg-websearch', given)}`)).toBe(false);
});

test.each([
  ['ddg-websearch', 'query', 200],
  ['send-sms', 'message', 2999],
])('The text that %s gets as its %s ends after %d characters at the latest', async (toolId, name, length) => {
  const grammar = await forceCall(findToolById(toolId) as ITool);
  const allows = (count: number) => grammarAllows(grammar, call(toolId, { [name]: 'x'.repeat(count) }));
  expect([await allows(length), await allows(length + 2)]).toEqual([true, false]);
});

test("A server's tool may be described as deep as it likes", async () => {
  const lists = (depth: number): object => (depth ? { type: 'array', items: lists(depth - 1) } : { enum: ['x'] });
  const boxes = (depth: number): object => {
    const inner = depth ? boxes(depth - 1) : { enum: ['x'] };
    return { type: 'object', properties: { a: inner, b: { type: 'null' }, c: { type: 'null' } } };
  };
  const properties = { list: lists(30), box: boxes(30) };
  const grammar = await allowCalls([{ name: 'dig', inputSchema: { type: 'object', properties } }]);
  expect(grammar.length).toBeLessThan(100_000);
  const list = (text: string) => call('dig', { list: JSON.parse(`${'['.repeat(30)}"${text}"${']'.repeat(30)}`) });
  expect(await grammarAllows(grammar, list('x'))).toBe(true);
  expect(await grammarAllows(grammar, list('y'))).toBe(false);
  expect(await grammarAllows(grammar, call('dig', { box: { a: { a: {}, c: null }, b: null, c: null } }))).toBe(true);
  expect(await grammarAllows(grammar, call('dig', { box: { b: null, a: {} } }))).toBe(false);
});
