import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { phone } from '../../../../phone/ports/phone.ts';
import { OpenAiServer, type ScriptedAnswer } from '../../../../tests/support/openAiServer.ts';
import { VEYRA } from '../../../models/characters/CHARACTERS.ts';
import { CLOUD_PROMPT_SETTINGS } from '../../../models/promptFormats.ts';
import { DEFAULT_INFERENCE_SETTINGS, type InferenceSettings } from '../../../models/User.ts';
import type { ChatHistoryTurn, ChatService, ChatServiceMessage } from '../ChatService.ts';

const server = await OpenAiServer.start();
globalThis.veyraConfig = { COHERE_API_URL: server.url, VEYRA_API_URL: server.url };
const { getChatService } = await import('./getChatService.ts');

const KEY = 'secret-key-1234';
const IMAGE = '/documents/red.png';
await phone.files.writeBase64(IMAGE, 'AAAA');

afterAll(() => server.close());
beforeEach(() => {
  server.requests.length = 0;
});

interface Chat {
  engine: ChatService;
  heard: [string, string][];
  onReady: ReturnType<typeof vi.fn>;
}

async function open(
  type: InferenceSettings['type'],
  settings: Partial<InferenceSettings> = {},
  history: ChatHistoryTurn[] = [],
  systemPrompt = 'S',
): Promise<Chat> {
  const onReady = vi.fn();
  const engine = await getChatService({
    sessionId: 'session',
    systemPrompt,
    inferenceSettings: {
      ...DEFAULT_INFERENCE_SETTINGS,
      type,
      modelPath: server.chatEndpoint,
      apiKey: KEY,
      apiModel: 'test-model',
      promptSettings: { ...CLOUD_PROMPT_SETTINGS, sys_prompt_end: '' },
      ...settings,
    },
    history,
    character: VEYRA,
    greeting: 'G',
    onReady,
  });
  const heard: Chat['heard'] = [];
  engine.onMessage((fullText, piece) => heard.push([fullText, piece]));
  return { engine, heard, onReady };
}

const turn = (role: ChatServiceMessage['role'], msg: string, imgPath: string | null = null): ChatServiceMessage => ({
  role,
  msg,
  grammar: null,
  imgPath,
});
const user = (text: string, imgPath: string | null = null) => turn('user', text, imgPath);
const sentMessages = () => server.requests.at(-1)?.body.messages;
const START = [
  { role: 'system', content: 'S' },
  { role: 'assistant', content: 'G' },
];

test('an OpenAI-compatible endpoint streams a reply', async () => {
  const { engine, heard, onReady } = await open('openai', { openAIExtraJson: '{"model":"other","top_k":3}' });
  expect(onReady).toHaveBeenCalledTimes(1);
  server.willAnswer({ pieces: ['Hel', 'lo'] });
  await engine.sendMessage([user('Hi')]);
  expect(heard).toEqual([
    ['Hel', 'Hel'],
    ['Hello', 'lo'],
  ]);
  expect(onReady).toHaveBeenCalledTimes(2);
  expect(server.requests[0]).toMatchObject({
    headers: { authorization: `Bearer ${KEY}`, 'x-title': 'Veyra' },
    body: { model: 'other', top_k: 3, stream: true },
  });
  expect(sentMessages()).toEqual([...START, { role: 'user', content: 'Hi' }]);
});

const event = (object: unknown) => `data: ${JSON.stringify(object)}\n\n`;
const delta = (fields: object) => event({ choices: [{ delta: fields }] });
const cut = (text: string) => [...new TextEncoder().encode(text)].map((byte) => Uint8Array.of(byte));

test.each<[name: string, answer: ScriptedAnswer, pieces: string[]]>([
  ['reasoning', { reasoning: ['r1', 'r2'], pieces: ['c'] }, ['<think>r1', 'r2', '</think>c']],
  [
    'reasoning by its other name, and some that comes too late',
    { raw: [delta({ reasoning_content: 'r' }), delta({ content: 'c' }), delta({ reasoning: 'late', content: 'd' })] },
    ['<think>r', '</think>c', 'd'],
  ],
  [
    'events cut within characters',
    { raw: cut(`: hi\n\n${delta({ content: 'Grüße 👋' })}data: [DONE]\n\n`) },
    ['Grüße 👋'],
  ],
  [
    'objects without content',
    { raw: [event({ usage: {} }), event({ choices: [] }), delta({ content: null }), delta({ content: 'c' })] },
    ['c'],
  ],
  [
    'pieces beside the message so far',
    {
      raw: ['Hello', ' big', ' world'].map((content, index, all) =>
        event({ choices: [{ delta: { content }, message: { content: all.slice(0, index + 1).join('') } }] }),
      ),
    },
    ['Hello', ' big', ' world'],
  ],
  [
    'content in lists',
    {
      raw: [
        delta({ content: [{ type: 'thinking', thinking: [{ type: 'text', text: 'r1' }] }] }),
        delta({ content: [{ type: 'thinking', thinking: 'r2' }] }),
        delta({ content: [{ type: 'text', text: 'c' }] }),
        delta({ content: 'd' }),
      ],
    },
    ['<think>r1', 'r2', '</think>c', 'd'],
  ],
  [
    'a stream that stays open at its end',
    { raw: [delta({ content: 'c' }), 'data: [DONE]\n\n'], staysOpen: true },
    ['c'],
  ],
  [
    'an odd quote between two objects',
    { raw: [delta({ content: 'a' }), '"\n\n', delta({ content: 'b' })] },
    ['a', 'b'],
  ],
  ['an answer in one object', { raw: [JSON.stringify({ choices: [{ message: { content: 'all' } }] })] }, ['all']],
])('reads %s', async (_name, answer, pieces) => {
  const { engine, heard } = await open('openai');
  server.willAnswer(answer);
  await engine.sendMessage([user('Hi')]);
  expect(heard.map(([, piece]) => piece)).toEqual(pieces);
  expect(heard.at(-1)?.[0] ?? '').toBe(pieces.join(''));
});

test.each<[type: InferenceSettings['type'], answer: ScriptedAnswer, message: string]>([
  [
    'openai',
    { status: 404, body: 'nothing' },
    'Error: either the API endpoint or the model is not found. (404 Not Found: nothing)',
  ],
  ['openai', { status: 500, body: 'x' }, '500 x'],
  ['openai', { status: 401, body: `wrong key ${KEY}` }, '401 wrong key [key]'],
  [
    'openai',
    { raw: [delta({ content: 'a' }), event({ error: { code: 503, message: `busy, ${KEY}` } })] },
    '503 busy, [key]',
  ],
  ['openai', { status: 500, body: 'x'.repeat(200_000) }, `500 ${'x'.repeat(1500)}`],
  ['cohere', { status: 500, body: 'x' }, '500 x'],
  ['openai', { status: 500, body: '{"error":{"message":"overloaded"}}' }, '500 overloaded'],
  ['cohere', { status: 400, body: '{"message":"too long"}' }, '400 too long'],
  [
    'claude',
    { status: 429, body: 'x' },
    'Error: You do not have enough credits to use the Claude API. (429 Too Many Requests x)',
  ],
  [
    'claude',
    { raw: [`event: error\n${event({ type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } })}`] },
    'overloaded_error Overloaded',
  ],
  [
    'claude',
    {
      status: 400,
      body: '{"type":"error","error":{"type":"invalid_request_error","message":"Your balance is too low"}}',
    },
    'Error: 400 invalid_request_error Your balance is too low',
  ],
  ['claude', { status: 502, body: '' }, 'Error: 502 Bad Gateway'],
  ['claude', { status: 401, body: 'x' }, 'Error, please configure Claude API key correctly. (401 Unauthorized x)'],
  [
    'openai',
    { raw: [JSON.stringify({ status: 'Welcome' })] },
    'This address answers without a reply. Please check the API endpoint and the model.',
  ],
  [
    'openai',
    { raw: [delta({ refusal: 'I can not ' }), delta({ refusal: 'help.' })] },
    'The model gives no reply: I can not help.',
  ],
  [
    'openai',
    { raw: [event({ choices: [{ delta: {}, finish_reason: 'stop' }] })] },
    'The model ended its reply before the first word.',
  ],
  [
    'openai',
    { raw: [delta({ reasoning: 'Let me see' }), event({ choices: [{ delta: {}, finish_reason: 'length' }] })] },
    'The model reached its limit before the first word of its reply.',
  ],
  [
    'claude',
    { raw: [`event: message_delta\n${event({ delta: { stop_reason: 'refusal' } })}`] },
    'The model gives no reply: refusal',
  ],
  [
    'cohere',
    { raw: [event({ type: 'message-end', delta: { finish_reason: 'MAX_TOKENS' } })] },
    'The model reached its limit before the first word of its reply.',
  ],
])('%s fails with status and cause, never with the key', async (type, answer, message) => {
  const { engine, onReady } = await open(type);
  server.willAnswer(answer);
  await expect(engine.sendMessage([user('Hi')])).rejects.toMatchObject({ message });
  expect(onReady).toHaveBeenCalledTimes(1);
});

test('a connection that breaks fails the message', async () => {
  const { engine } = await open('openai');
  server.willAnswer({ pieces: ['a'], breaksOff: true });
  await expect(engine.sendMessage([user('Hi')])).rejects.toThrow();
});

test('a reply without an end is cut, and nothing waits for its server', async () => {
  const { engine, heard, onReady } = await open('openai');
  server.willAnswer({ pieces: ['a'.repeat(1_000_000), 'b'], staysOpen: true });
  await engine.sendMessage([user('Hi')]);
  expect(heard.at(-1)?.[0]).toHaveLength(1_000_001);
  expect(onReady).toHaveBeenCalledTimes(2);
  server.willAnswer({ raw: Array(80).fill('a'.repeat(1 << 20)), pauseMs: 0 });
  await expect(engine.sendMessage([user('Hi')])).rejects.toThrow('without a reply');
  server.willAnswer({ raw: ['{"a":"', ...Array(80).fill('a'.repeat(1 << 20))], pauseMs: 0, staysOpen: true });
  await expect(engine.sendMessage([user('Hi')])).rejects.toThrow('The server sends too much');
});

test('turns join the conversation', async () => {
  const { engine } = await open('openai');
  server.willAnswer('b', 'c', 'd');
  await engine.sendMessage([user('a', IMAGE), turn('context', 'x')]);
  const picture = { type: 'image_url', image_url: { url: 'data:image/png;base64,AAAA' } };
  const question = { role: 'user', content: [{ type: 'text', text: 'a\n\n[x]' }, picture] };
  expect(sentMessages()).toEqual([...START, question]);

  await engine.regenLastMessage();
  expect(sentMessages()).toEqual([...START, question]);

  await engine.sendMessage([turn('assistant', 'B'), user('q'), user(' ')]);
  expect(sentMessages()).toEqual([
    ...START,
    question,
    { role: 'assistant', content: 'B' },
    { role: 'user', content: 'q' },
  ]);
});

test.each(['openai', 'claude', 'cohere'] as const)('%s gets no system prompt that is empty', async (type) => {
  const { engine } = await open(type, {}, [], '');
  await engine.sendMessage([user('Hi')]).catch(() => {});
  expect(server.requests[0]?.body.system).toBeUndefined();
  expect(sentMessages()).toEqual([START[1], { role: 'user', content: 'Hi' }]);
});

test.each(['openai', 'claude'] as const)('%s gets a picture alone when there are no words for it', async (type) => {
  const { engine } = await open(type);
  server.willAnswer({
    raw: [delta({ content: 'a' }), `event: content_block_delta\n${event({ delta: { text: 'a' } })}`],
  });
  await engine.sendMessage([user('', IMAGE)]);
  const { role, content } = sentMessages().at(-1);
  expect([role, content.map((part: { type: string }) => part.type)]).toEqual([
    'user',
    [type === 'claude' ? 'image' : 'image_url'],
  ]);
});

test('turns without a text stay out of the next request, and what they leave side by side becomes one', async () => {
  const history = [
    { fromUser: true, message: 'never' },
    { fromUser: true, message: 'answered' },
    { fromUser: false, message: ' ' },
  ];
  const { engine, heard, onReady } = await open('openai', {}, history);
  server.willAnswer({ raw: [': wait\n\n', delta({ content: 'late' })], pauseMs: 5_000 }, 'd');
  const sending = engine.sendMessage([user('b')]);
  await vi.waitFor(() => expect(server.requests).toHaveLength(1));
  await engine.stopGenerating();
  await sending;
  expect(onReady).toHaveBeenCalledTimes(2);
  await engine.sendMessage([user('c')]);
  expect(sentMessages()).toEqual([...START, { role: 'user', content: 'never\n\nanswered\n\nb\n\nc' }]);
  expect(heard.at(-1)?.[0]).toBe('d');
});

test('the earlier reply holds when another one is stopped before its first word', async () => {
  const { engine } = await open('openai');
  server.willAnswer('b', { raw: [': wait\n\n', delta({ content: 'late' })], pauseMs: 5_000 });
  await engine.sendMessage([user('a')]);
  const writing = engine.regenLastMessage();
  await vi.waitFor(() => expect(server.requests).toHaveLength(2));
  await engine.stopGenerating();
  await writing;
  await engine.sendMessage([turn('assistant', 'B'), user('c')]);
  expect(sentMessages().map(({ content }: { content: string }) => content)).toEqual(['S', 'G', 'a', 'B', 'c']);
});

const JPEG = { url: expect.stringMatching(/^data:image\/jpe?g;base64,/) };
const PAIR = [
  { type: 'text', text: 'Hi' },
  { type: 'image_url', image_url: { url: expect.stringContaining('base64') } },
];

test.each<[refusal: string, sent: object[]]>([
  [
    'Conversation roles must alternate user/assistant/user/assistant/...',
    [
      { role: 'system', content: expect.stringMatching(/^S\n\n.*:\n\[G\]$/) },
      { role: 'user', content: PAIR },
    ],
  ],
  ['System role not supported', [{ role: 'user', content: 'S' }, START[1] ?? {}, { role: 'user', content: PAIR }]],
])('a server that says "%s" is asked as it wants from then on', async (refusal, sent) => {
  await phone.files.writeBase64('/temporary/a.png', 'AAAA');
  const { engine } = await open('openai');
  server.willAnswer({ status: 500, body: JSON.stringify({ error: { message: refusal } }) }, 'Oh', 'Ah');
  await engine.sendMessage([user('Hi', '/temporary/a.png')]);
  expect(sentMessages()).toEqual(sent);
  const { length } = server.requests;
  await engine.sendMessage([user('And this?', '/temporary/a.png')]);
  expect(server.requests).toHaveLength(length + 1);
});

test('a failure names the saved engine, which may have an address of its own', async () => {
  const { engine } = await open('openai', { title: 'Old laptop', attachedCharId: VEYRA.id });
  server.willAnswer({ status: 500, body: 'x' });
  await expect(engine.sendMessage([user('Hi')])).rejects.toThrow(/^500 x\n\n.*"Old laptop"/);
});

test('pictures sent earlier go along, unless the model takes none', async () => {
  await phone.files.copyAsset('default_character_img.jpg', '/documents/photo.jpg');
  const history = [
    { fromUser: true, message: 'Look', imgPath: 'file:///documents/photo.jpg' },
    { fromUser: false, message: 'Oh' },
    { fromUser: true, message: 'And', imgPath: 'file:///documents/missing.jpg' },
    { fromUser: false, message: 'Ah' },
  ];
  const look = {
    role: 'user',
    content: [
      { type: 'text', text: 'Look' },
      { type: 'image_url', image_url: JPEG },
    ],
  };
  const { engine } = await open('openai', {}, history);
  await engine.sendMessage([user('Who is it?')]);
  expect(sentMessages().slice(2, 5)).toEqual([
    look,
    { role: 'assistant', content: 'Oh' },
    { role: 'user', content: 'And' },
  ]);
  expect(await phone.files.list('/caches/resized')).toEqual([]);
  const pictures = () => JSON.stringify(sentMessages()).split('data:image').length - 1;
  server.willAnswer({ status: 400, body: 'At most 1 image(s) may be provided in one request.' }, 'Hm');
  await engine.sendMessage([user('And this?', '/documents/photo.jpg')]);
  expect([sentMessages()[2].content, pictures()]).toEqual(['Look', 1]);
  server.willAnswer({ status: 400, body: 'This model does not support image input.' }, 'Hm');
  await engine.sendMessage([user('Really?')]);
  expect(pictures()).toBe(0);

  await phone.files.makeFolder('/documents/app-data/mobilevlm');
  await phone.files.writeText('/documents/app-data/mobilevlm/mobilevlm2-1.7b.gguf', '');
  const blind = await open('openai', { visionModelPath: 'mobilevlm' }, history);
  await blind.engine.sendMessage([user('Who is it?')]);
  expect(sentMessages()[2]).toEqual({ role: 'user', content: 'Look' });
});

test('earlier thoughts are not sent again', async () => {
  const { engine } = await open('openai', {}, [
    { fromUser: true, message: 'a' },
    { fromUser: false, message: '<think>long</think> b' },
  ]);
  server.willAnswer({ reasoning: ['longer'], pieces: ['d'] });
  await engine.sendMessage([user('c')]);
  await engine.sendMessage([user('e')]);
  expect(sentMessages().map(({ content }: { content: string }) => content)).toEqual([
    'S',
    'G',
    'a',
    'b',
    'c',
    'd',
    'e',
  ]);
});

test('a conversation that is too long for the model loses its oldest turns', async () => {
  const history = Array.from({ length: 400 }, (_, index) => ({
    fromUser: index % 2 === 0,
    message: `${index} ${'word '.repeat(20)}`,
  }));
  server.contextSize = 8_000;
  try {
    const { engine } = await open('openai', {}, history);
    await engine.sendMessage([user('Hi')]);
    expect(server.requests.length).toBeLessThan(4);
    const [system, first, ...rest] = sentMessages();
    expect([system, first.role, rest.at(-1)]).toEqual([START[0], 'user', { role: 'user', content: 'Hi' }]);
    expect(rest.length).toBeGreaterThan(40);

    server.requests.length = 0;
    await engine.sendMessage([user('And now?')]);
    expect(server.requests).toHaveLength(1);
    await expect(engine.sendMessage([user('word '.repeat(2_000))])).rejects.toThrow('maximum context length');
    await engine.sendMessage([user('Shorter')]);
    expect(sentMessages()).toEqual([START[0], { role: 'user', content: 'Shorter' }]);
    expect([engine.hasInContext('And now?'), engine.hasInContext('Shorter')]).toEqual([false, true]);
  } finally {
    server.contextSize = 0;
  }
});

test.each(['openai', 'cohere', 'claude'] as const)(
  '%s gets a key as it was meant, and never shows it',
  async (type) => {
    const { engine } = await open(type, { apiKey: ` \u200BBearer ${KEY}\n` });
    server.willAnswer({ status: 401, body: `wrong key ${KEY}` });
    await expect(engine.sendMessage([user('Hi')])).rejects.toThrow(/wrong key \[key\]/);
    const { authorization, 'x-api-key': key } = server.requests[0]?.headers ?? {};
    expect(key ?? authorization).toBe(type === 'claude' ? KEY : `Bearer ${KEY}`);

    for (const [wrong, sign] of [
      ['sk-12••••', '"•"'],
      ['sk-12\nsk-34', 'a line break'],
    ] as const) {
      const sending = (await open(type, { apiKey: wrong })).engine.sendMessage([user('Hi')]);
      await expect(sending).rejects.toThrow(sign);
      await expect(sending).rejects.not.toThrow('sk-');
    }
  },
);

test.each(['openai', 'claude'] as const)("without a key, %s gets the address's name and password", async (type) => {
  const modelPath = server.chatEndpoint.replace('//', '//ann:p%40ss@');
  await (await open(type, { modelPath, apiKey: ' ' })).engine.sendMessage([user('Hi')]).catch(() => {});
  const { authorization, 'x-api-key': key } = server.requests[0]?.headers ?? {};
  expect([authorization, key]).toEqual([`Basic ${btoa('ann:p@ss')}`, undefined]);
});

test('a failed regeneration says so and changes nothing', async () => {
  const { engine } = await open('openai');
  server.willAnswer('b', { status: 500, body: 'x' }, 'c');
  await engine.sendMessage([user('a')]);
  await expect(engine.regenLastMessage()).rejects.toThrow('500 x');
  await engine.sendMessage([user('next')]);
  expect(sentMessages().map(({ content }: { content: string }) => content)).toEqual(['S', 'G', 'a', 'b', 'next']);
});

test('a question whose reply failed is the one that is answered again', async () => {
  const { engine } = await open('openai');
  server.willAnswer('b', { status: 500, body: 'x' }, 'c');
  await engine.sendMessage([user('a')]);
  await expect(engine.sendMessage([user('q')])).rejects.toThrow();
  await engine.regenLastMessage();
  expect(sentMessages().map(({ content }: { content: string }) => content)).toEqual(['S', 'G', 'a', 'b', 'q']);
});

// Measures time, so it is retried if the machine was busy.
test.each(['openai', 'cohere', 'claude'] as const)(
  '%s stops at once, and the next reply is whole',
  { retry: 5 },
  async (type) => {
    const piece = {
      openai: (text: string) => delta({ content: text }),
      cohere: (text: string) => event({ type: 'content-delta', delta: { message: { content: { text } } } }),
      claude: (text: string) => `event: content_block_delta\n${event({ delta: { type: 'text_delta', text } })}`,
    }[type];
    const { engine, heard, onReady } = await open(type);
    server.willAnswer({ raw: [piece('a'), piece('b')], pauseMs: 5_000 }, { raw: [piece('c'), piece('d')] });
    const sending = engine.sendMessage([user('Hi')]);
    await vi.waitFor(() => expect(heard).toHaveLength(1));
    const before = performance.now();
    await engine.stopGenerating();
    await sending;
    expect(performance.now() - before).toBeLessThan(3000);
    expect(onReady).toHaveBeenCalledTimes(2);

    await engine.sendMessage([user('More')]);
    expect(heard.at(-1)?.[0]).toBe('cd');
    expect(sentMessages().at(-2)).toEqual({ role: 'assistant', content: 'a' });
  },
);

test('extra JSON that is none is reported once and left out', async () => {
  const show = vi.spyOn(phone.alerts, 'show').mockResolvedValue(0);
  const { engine } = await open('openai', { openAIExtraJson: '{top_k' });
  await engine.sendMessage([user('a')]);
  await engine.sendMessage([user('b')]);
  expect(show.mock.calls).toEqual([
    ['OpenAI Extra JSON Error', 'The extra JSON fields you entered is not valid. Your input: {top_k'],
  ]);
});

test("Claude's last words count also where no empty line follows them", async () => {
  const { engine, heard } = await open('claude');
  const piece = (text: string) => `event: content_block_delta\n${event({ delta: { text } })}`;
  server.willAnswer({ raw: [piece('Good '), piece('night.').trimEnd()] });
  await engine.sendMessage([user('Hi')]);
  expect(heard.at(-1)).toEqual(['Good night.', 'night.']);
});

test('Claude gets the system prompt and pictures its own way, and its events may be cut anywhere', async () => {
  const { engine, heard } = await open('claude');
  const data = event({ delta: { type: 'text_delta', text: 'Hé' } });
  server.willAnswer({
    raw: cut(`event: ping\ndata: {}\n\nevent: content_block_delta\n${data}event: message_stop\ndata: {}\n\n`),
  });
  await phone.files.writeBase64('/documents/red.JPG', 'AAAA');
  await engine.sendMessage([user('Hi', '/documents/red.JPG')]);
  expect(heard).toEqual([['Hé', 'Hé']]);
  expect(server.requests[0]?.headers).toMatchObject({ 'x-api-key': KEY, 'anthropic-version': '2023-06-01' });
  expect(server.requests[0]?.body).toEqual({
    model: 'test-model',
    system: 'S',
    max_tokens: 8192,
    stream: true,
    messages: [
      START[1],
      {
        role: 'user',
        content: [
          { type: 'text', text: 'Hi' },
          { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: 'AAAA' } },
        ],
      },
    ],
  });
});

test('Claude writes texts outside the chat, and a blank name leaves the model to the server', async () => {
  const { engine } = await open('claude', { apiModel: '' });
  server.willAnswer({ raw: [`event: content_block_delta\n${event({ delta: { text: 'done' } })}`] });
  expect(await engine.infer('Write', null)).toBe('done');
  expect(server.requests[0]?.body).not.toHaveProperty('model');
});

test('a text outside the chat sees only the system prompt', async () => {
  const { engine, heard } = await open('cohere');
  const pieces: string[] = [];
  engine.onInfer((piece) => pieces.push(piece));
  server.willAnswer({ raw: [event({ delta: { message: { content: { text: 'done' } } } })] });
  expect(await engine.infer('Write', null)).toBe('done');
  expect(pieces).toEqual(['done']);
  expect(heard).toEqual([]);
  expect(server.requests[0]?.path).toBe('/v2/chat');
  expect(sentMessages()).toEqual([START[0], { role: 'user', content: 'Write' }]);
});

test('the vendor cloud needs a sign-in, and an unknown kind of engine keeps the key to itself', async () => {
  await expect(open('veyra-cloud')).rejects.toThrow(
    'Veyra Cloud requires you to login first. Please login via the Veyra Cloud App in Veyra.',
  );
  const unknown = open('other' as InferenceSettings['type']);
  await expect(unknown).rejects.toThrow(/^Unsupported inference setting: \{"type":"other"/);
  await expect(unknown).rejects.not.toThrow(KEY);
});

test('each request to the vendor cloud is sent for who is signed in, with a token that works', async () => {
  vi.spyOn(phone.signIn, 'hasValidCredentials').mockResolvedValue(true);
  let account = 'ada-1';
  const getCredentials = vi.spyOn(phone.signIn, 'getCredentials').mockImplementation(async (refused) => {
    if (refused === account) account = account.replace('1', '2');
    return { accessToken: account };
  });
  const { engine } = await open('veyra-cloud');
  server.willAnswer({ status: 401, body: '{"message": "jwt expired"}' }, 'Yes.');
  await engine.sendMessage([user('Hi')]);
  account = 'bob';
  server.willAnswer('No.');
  await engine.sendMessage([user('Hi')]);
  const sent = () => server.requests.splice(0).map(({ headers }) => headers.authorization);
  expect(sent()).toEqual(['Bearer ada-1', 'Bearer ada-2', 'Bearer bob']);
  account = 'ada-1';
  server.willAnswer({ raw: ['data: {"message": "jwt expired", "statusCode": 401}\n\n'] }, 'Yes.');
  await engine.sendMessage([user('Hi')]);
  expect(sent()).toEqual(['Bearer ada-1', 'Bearer ada-2']);

  getCredentials.mockResolvedValueOnce(null);
  await expect(engine.sendMessage([user('Hi')])).rejects.toThrow('requires you to login first');
});

test.each<[name: string, raw: string[], message: string]>([
  ['stops in mid-reply', [delta({ content: 'Half a' })], 'Veyra Cloud has not sent the whole reply.'],
  [
    'fails in mid-reply',
    [delta({ content: 'Half a' }), 'data: {"message": "jwt expired", "statusCode": 401}\n\n'],
    'jwt expired',
  ],
  ['gives its reason', ['{"message": "Daily limit reached"}'], 'The model gives no reply: Daily limit reached'],
])('a vendor cloud that %s isn’t taken for a reply', async (_name, raw, message) => {
  vi.spyOn(phone.signIn, 'hasValidCredentials').mockResolvedValue(true);
  vi.spyOn(phone.signIn, 'getCredentials').mockResolvedValue({ accessToken: 'a' });
  const { engine } = await open('veyra-cloud');
  server.willAnswer({ raw });
  await expect(engine.sendMessage([user('Hi')])).rejects.toMatchObject({ message });
});
