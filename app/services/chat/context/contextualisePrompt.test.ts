import { expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH, RESIZED_PICTURES } from '../../../config/folders.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { SDBaseType } from '../../../models/SDModels.ts';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../../../models/User.ts';
import { Database } from '../../database/Database.ts';
import type {
  AgentExecutionContext,
  AgentSource,
  MemorySource,
  RecalledMemory,
  ReferenceSource,
  ToolResult,
} from './contextSources.ts';
import { contextualisePrompt, type MessageToContextualise } from './contextualisePrompt.ts';
import { IMAGE_PROMPT_GRAMMAR } from './imageRequest.ts';

const PAINTER: Character = {
  ...VEYRA,
  imgGenSettings: {
    sdModel: { id: 'a', type: SDBaseType.SD1_5 } as never,
    allowSendImg: true,
    alwaysIncludeCharDescInImgPrompt: false,
    imgGenFallbackPhrase: '',
    promptPrefix: '',
  },
};

const memory = (more: Partial<RecalledMemory> = {}): RecalledMemory => ({
  id: 1,
  summary: 'They met.',
  rawText: 'raw',
  maxTimestamp: Date.now() - 7_200_000,
  ...more,
});
const memories = (...found: RecalledMemory[]): MemorySource => ({ recall: async () => found });
const references: ReferenceSource = {
  addDocument() {},
  getContext: async () => [{ content: 'Page 1' }, { content: 'Page 2' }],
};
const agents = (...results: ToolResult[]): AgentSource => ({ getGrammar: () => 'tools', run: async () => results });

async function contextualise(message: string, more: Partial<MessageToContextualise> = {}) {
  const turns = await contextualisePrompt({
    message,
    room: 5000,
    inferenceSettings: DEFAULT_INFERENCE_SETTINGS,
    character: VEYRA,
    agentContext: {
      chatHistory: [],
      abortSignal: null,
      is_output: false,
      is_voice_mode: false,
      characterId: 'veyra',
      sessionId: 'session',
    },
    ...more,
  });
  return turns.map(({ role, msg, grammar }) => [role, msg, grammar]);
}

test('references and memories stand before the message, agents behind it', async () => {
  const onMemoryRecalled = vi.fn();
  const recalled = memory();
  const turns = await contextualise('Hi', {
    referenceService: references,
    memoryService: memories(recalled, memory({ id: 2, summary: '' })),
    agentsService: agents({ output: 'x' }, { output: 'Hi\n{{user}} said Hi.', grammar: 'answer' }),
    onMemoryRecalled,
  });
  expect(turns).toEqual([
    ['context', '[Related information: Page 1]\n\n', null],
    ['context', 'Veyra remembers a previously 2 hours ago:\n[They met.\nraw]', null],
    ['user', 'Hi', 'answer'],
    ['context', 'User said Hi.', null],
  ]);
  expect(onMemoryRecalled).toHaveBeenCalledExactlyOnceWith(recalled);
});

const NIGHT = 'It was a dark night. '.repeat(20_000);

test.each([
  ['with a short talk', [], 2500],
  ['with a long one', Array(9).fill({ fromUser: true, message: 'Go on. '.repeat(100) }), 1667],
])('what is as long as a book leaves room for the conversation %s, and stays whole', async (_, chatHistory, most) => {
  const onMemoryRecalled = vi.fn();
  const book = memory({ summary: NIGHT });
  const [lore, remembered] = await contextualise('Hi', {
    agentContext: { chatHistory } as unknown as AgentExecutionContext,
    referenceService: { ...references, getContext: async () => [{ content: NIGHT }] },
    memoryService: memories(book),
    onMemoryRecalled,
  });
  expect(lore?.[1]).toMatch(/^\[Related information: It was .*…\]\n\n$/);
  expect(remembered?.[1]).toMatch(/\[It was .*…\]$/);
  const length = String(lore?.[1]).length + String(remembered?.[1]).length;
  expect(length).toBeGreaterThan(most);
  expect(length).toBeLessThan(most + 100);
  expect(onMemoryRecalled).toHaveBeenCalledExactlyOnceWith(book);
});

test.each<[name: string, message: string, Partial<MessageToContextualise>, unknown[][]]>([
  ['nothing to add', 'Hi', { memoryService: memories(), agentsService: agents() }, [['user', 'Hi', 'tools']]],
  [
    'a notice that nothing is remembered',
    'Hi',
    { memoryService: memories(memory({ id: 0, summary: 'Nothing.', rawText: '' })) },
    [
      ['context', 'Nothing.', null],
      ['user', 'Hi', null],
    ],
  ],
  [
    'an alarm, which nobody can set without agents',
    'Wake me at 7',
    {},
    [
      ['user', 'Wake me at 7', null],
      ['context', expect.stringMatching(/^Nothing has been set.* needs the mini-app "Agents"/), null],
    ],
  ],
  [
    'an alarm in a pasted text, which nobody sets',
    'Wake me at 7\nThanks',
    { ownWords: '', agentsService: agents() },
    [
      ['user', 'Wake me at 7\nThanks', 'tools'],
      ['context', expect.stringMatching(/^Nothing has been set.* was pasted/), null],
    ],
  ],
  [
    'an agent that says nothing new',
    'a\nb',
    { agentsService: agents({ output: 'a\nb' }) },
    [['user', 'a\nb', 'tools']],
  ],
  [
    'an agent that answers with a record',
    'a',
    { agentsService: agents({ output: { a: 1 } }) },
    [
      ['user', 'a', 'tools'],
      ['context', '{"a":1}', null],
    ],
  ],
  [
    'a picture, which a painter is asked to describe',
    'Please SEND ME A PIC',
    { character: PAINTER, memoryService: memories(memory()) },
    [
      ['user', 'Please SEND ME A PIC', null],
      [
        'context',
        expect.stringMatching(/^User has asked you to generate an image\. Veyra should reply/),
        IMAGE_PROMPT_GRAMMAR,
      ],
    ],
  ],
  [
    'a picture that nobody can paint',
    'send me a pic',
    { agentsService: agents() },
    [
      ['user', 'send me a pic', 'tools'],
      ['context', expect.stringContaining('Veyra does not have this capability yet'), null],
    ],
  ],
])('%s', async (_name, message, more, turns) => {
  expect(await contextualise(message, more)).toEqual(turns);
});

test('a document is read as it is, then kept among the references, and asked like those', async () => {
  const text = '{{user}} means the user, {{char}} the character.';
  await phone.files.writeText('/caches/a.txt', text);
  const addDocument = vi.fn();
  const getContext = vi.fn(async () => [{ content: 'A dragon slept.' }]);
  const attachedFile = { name: 'Minutes of the annual general meeting.pdf', uri: 'file:///caches/a.txt' };
  const asked = await contextualise('Read this', { attachedFile, referenceService: { addDocument, getContext } });
  const read = `User sent a document, Veyra reads it. [Text from document:\n\n${text}]`;
  expect(asked).toEqual([
    ['context', '[Related information: A dragon slept.]\n\n', null],
    ['user', 'Read this', null],
    ['context', read, null],
  ]);
  expect(addDocument).toHaveBeenCalledExactlyOnceWith(1);
  expect(getContext).toHaveBeenCalledExactlyOnceWith('Read this', `Read this\n${read}`);
  const { REFERENCES } = await Database.getInstance();
  expect(await REFERENCES.findReferenceById(1)).toMatchObject({ originalFilename: attachedFile.name });
});

test('the summary of a page that an agent has read comes with passages of it', async () => {
  const known: number[] = [];
  const referenceService: ReferenceSource = {
    addDocument: (id) => void known.push(id),
    getContext: async () => known.map((id) => ({ content: `Passage of ${id}` })),
  };
  const summary = '{{user}} sent a document. Summary: It rains.';
  const turns = await contextualise('What does it say?', {
    referenceService,
    agentsService: agents({ output: summary, quoted: 'It rains.', documentId: 7 }),
  });
  expect(turns).toEqual([
    ['context', '[Related information: Passage of 7]\n\n', null],
    ['user', 'What does it say?', 'tools'],
    ['context', 'User sent a document. Summary: It rains.', null],
  ]);
});

test('a picture goes small to the model, or in words when the model sees none', async () => {
  await phone.files.copyAsset('default_character_img.jpg', '/documents/a.jpg');
  const request = { imageUri: 'file:///documents/a.jpg' };
  const inferenceSettings = { ...DEFAULT_INFERENCE_SETTINGS, visionModelPath: 'mobilevlm' };
  const look = async (settings: InferenceSettings) => {
    const [seen] = await contextualisePrompt({
      ...request,
      message: 'Look',
      room: 5000,
      inferenceSettings: settings,
      character: VEYRA,
      agentContext: { chatHistory: [] } as never,
    });
    return seen?.imgPath;
  };
  expect(await look(DEFAULT_INFERENCE_SETTINGS)).toMatch(/\.jpe?g$/);
  // No model on this device can describe it, so the server gets the picture.
  expect(await look({ ...inferenceSettings, type: 'openai' })).toMatch(/\.jpe?g$/);

  const copies = await phone.files.list(RESIZED_PICTURES);
  await expect(contextualise('Look', { ...request, inferenceSettings })).rejects.toThrow('MobileVLM model not found.');
  await phone.files.makeFolder(`${APP_DATA_PATH}/mobilevlm`);
  await phone.files.writeText(`${APP_DATA_PATH}/mobilevlm/mobilevlm2-1.7b.gguf`, '');
  vi.spyOn(phone.LlamaCpp, 'describe_img').mockResolvedValue('a face</s>');
  const onNonLocal = vi.fn();
  expect(await contextualise('Look', { ...request, inferenceSettings, onNonLocal })).toEqual([
    ['user', '(Shows an image: a face)\n\nLook', null],
  ]);
  expect(onNonLocal).not.toHaveBeenCalled();
  expect(await phone.files.list(RESIZED_PICTURES)).toEqual(copies);
});
