import { expect, test } from 'vitest';
import { DEFAULT_PERSONA } from '../../../models/User.ts';
import { createSimpleCharacter } from '../../roleplay/createSimpleCharacter.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { askForLine, buildScenePrompt, endWithSentence, readLine, writeLine } from './script.ts';

const [ANN, BOB] = ['Ann', 'Bob'].map((name) =>
  createSimpleCharacter({ id: name.toLowerCase(), type: 'roleplay', name, description: `knows {{user}}` }),
) as [ReturnType<typeof createSimpleCharacter>, ReturnType<typeof createSimpleCharacter>];
const participants = [ANN, BOB];
const cast = { participants, names: { ann: 'Ann', bob: 'Bob', cleo: 'Cleo' }, persona: DEFAULT_PERSONA };

const line = (characterId: string, message: string, lorebookContext: string | null = null) =>
  ({ characterId, message, lorebookContext }) as ChatMessage;

test.each<[speaker: string, unsent: ChatMessage[], text: string]>([
  ['bob', [], '\nBob: '],
  ['bob', [line('narrator', '[It rains]')], '\n\n[It rains]\n\n\nBob: '],
  ['ann', [line('ann', 'Hi'), line('bob', 'Yo')], '\n\nAnn: Hi\n\n\nBob: Yo\nAnn: '],
  [
    'ann',
    [line('bob', 'Dragons?', 'Dragons are small.')],
    '\n\n[Background info: Dragons are small.]\n\n\n\nBob: Dragons?\nAnn: ',
  ],
  ['bob', [line('cleo', 'Farewell')], '\n\nCleo: Farewell\nBob: '],
  // He never goes on in somebody else's line.
  ['narrator', [], '\n\n'],
  ['narrator', [line('ann', 'Hi')], '\n\nAnn: Hi\n\n'],
  ['narrator', [line('narrator', '[It rains]')], '\n\n[It rains]\n\n'],
])('%s is asked for a line after %j', (speaker, unsent, text) => {
  const request = askForLine(speaker, unsent, cast);
  expect(request.text).toBe(text);
  expect(request.grammar.startsWith('root ::= "["')).toBe(speaker === 'narrator');
});

test('passages of documents come before the speaker’s name', () => {
  expect(askForLine('bob', [line('ann', 'Dragons?')], cast, 'They are small.').text).toBe(
    '\n\nAnn: Dragons?\n\n[Background info: They are small.]\n\n\nBob: ',
  );
});

test('who has left the scene is not asked', () => {
  expect(() => askForLine('cleo', [], cast)).toThrow('Selected character not found');
});

test.each<[speaker: string, reply: string, whole: string, limited: string]>([
  ['bob', 'She nods. Then\n', 'She nods. Then', 'She nods.'],
  ['bob', 'Hello there', 'Hello there', 'Hello there'],
  ['bob', '彼女は頷いた。そして', '彼女は頷いた。そして', '彼女は頷いた。'],
  ['bob', ' \n', '', ''],
  ['narrator', '[It rains. The wind\n]', '[It rains. The wind]', '[It rains.]'],
  ['narrator', '[It rains.]\n]', '[It rains.]', '[It rains.]'],
  ['narrator', '[It rai', '[It rai]', '[It rai]'],
  ['narrator', '[]\n]', '', ''],
])('of %s, %j is read', (speaker, reply, whole, limited) => {
  expect(readLine(speaker, reply)).toBe(whole);
  expect(endWithSentence(speaker, readLine(speaker, reply))).toBe(limited);
});

test('a speaker’s name that the model has written again is left out', () => {
  const read = (reply: string) => readLine('max', reply, 'Max Jackson');
  expect(['Max Jackson: Hi.', 'Max Jackson', 'Max: Hi.', 'Max Jackson nods.'].map(read)).toEqual([
    'Hi.',
    'Max Jackson',
    'Max: Hi.',
    'Max Jackson nods.',
  ]);
});

test('a narrator’s line gets brackets, once', () => {
  expect([writeLine('narrator', ' It rains '), writeLine('narrator', '[It rains]'), writeLine('bob', 'Hi ')]).toEqual([
    '[It rains]',
    '[It rains]',
    'Hi',
  ]);
});

test('the prompt describes the participants, and the user if they take part', () => {
  const scene = { participants, sceneDesc: 'It is late.', interactivity: null };
  const prompt = buildScenePrompt(scene, DEFAULT_PERSONA);
  expect(prompt.split('----------\n')[1]).toBe(
    'Ann: knows User. \n-----\nBob: knows User. \n      \nThe scene begins: It is late.]',
  );
  expect(buildScenePrompt({ ...scene, interactivity: 'user' }, DEFAULT_PERSONA)).toContain(
    '----------\nUser: A curious human.\n\nAnn: ',
  );
});
