import { beforeEach, expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { Database } from './Database.ts';
import { insertInto } from './sql.ts';

const database = await Database.getInstance();

const ROWS: Record<string, Record<string, string | number | null>> = {
  ChatHistoryGroup: {
    SessionId: '@ch_1',
    Name: 'Harbour',
    ChatType: 0,
    DisplayPrompt: null,
    CharacterId: 'custom-7',
    OverrideGreeting: 'Hi',
    RoleplayId: 3,
    MetaData: '{}',
    OverrideScene: null,
    Created: 5,
  },
  ChatHistory: {
    Id: 12,
    SessionId: '@ch_1',
    Timestamp: 9,
    Message: 'Ünïcode "quotes"\n\\',
    CharacterId: 'user',
    DisplayName: null,
    DisplayMsg: 'shown',
    ImgPath: 'a.png',
    NonLocal: 1,
  },
  Events: { Id: 2, Name: 'Tea', EventDateTime: '2024-05-01 13:45:00', Completed: 1, Context: null },
  RoleplayScene: {
    Id: 3,
    Name: 'Ship',
    Description: '',
    Image: 'user-characters/ship.png',
    BackgroundImage: null,
    ChatBackgroundImage: 'rive-waves',
    NonInteractive: 0,
    Interactivity: 'user',
    Participants: 'custom-7,veyra',
    AttachedLorebookIds: '4',
    BasicMode: 1,
  },
  RoleplaySceneCharacter: { Id: 8, RoleplaySceneId: 3, Name: 'Ann', Description: null },
  UnreadMessage: { Id: 6, Timestamp: 11, Message: 'Hey', CharacterId: 'custom-7', SessionId: '@ch_1' },
  QuickActions: { Id: 1, Title: 'Sum up', Prompt: '{{context}}', Instructions: null, CharacterId: null },
  CharImpressions: { CharacterId: 'custom-7', Impression: 'Kind', MaxTimestamp: 9 },
  ModelBenchmarkRuns: {
    Id: 5,
    ModelName: 'm',
    DateRun: '2024-05-01T13:45:00.000Z',
    TimeTakenMs: 1.5,
    PrefillTps: 2,
    DecodeTps: 3,
    MaxRam: 4,
    MaxCpu: 5,
    Prompt: '',
    Antiprompt: '',
    Response: '',
    HardwareAcceleration: 'vulkan',
    NGL: 99,
  },
  UserCharacterV2: {
    Id: 7,
    Image: 'user-characters/face.png',
    BackgroundImage: null,
    ChatBackgroundImage: 'none',
    TavernCharacterCard: '{"data":{"name":"Mara"}}',
    PersonalityHubId: null,
    EnableToolkit: 1,
    Temp: 0.7,
    DynTempRange: null,
    TopP: null,
    MinP: null,
    VoiceId: '0012',
    SDModelId: null,
    SDNegativePrompt: 'blurry',
    SDSteps: 20,
    SDCFG: 7.5,
    AllowSendImg: 1,
    ImgGenFallbackPhrase: null,
    AlwaysIncludeCharDescInImgPrompt: 0,
    ChatAnimatedBackgroundImage: 'live2d-mao_pro',
    ImgPromptPrefix: null,
    AgentIds: 'a,b',
    ReferenceDocIds: '4',
  },
  Memories: {
    Id: 21,
    SessionId: '@ch_1',
    MinTimestamp: 1,
    MaxTimestamp: 9,
    Summary: 'They met',
    KnowledgeGraphJSON: null,
    CharacterId: 'custom-7',
    Frequency: 2,
    RawText: 'Hello',
    RawTextEmbeddingsCreated: 1,
    SummaryEmbeddingsCreated: 0,
  },
  CollectedChats: { SessionId: '@ch_1', CollectedUntil: 12 },
  ReferenceDocuments: { Id: 4, RelativePath: 'Notes #1 50%.txt', OriginalFilename: 'Notes #1 50%' },
  ReferenceChunks: {
    Id: 30,
    ReferenceDocumentId: 4,
    Content: 'a text',
    LeftChildId: null,
    RightChildId: 29,
    EmbeddingsCreated: 1,
  },
};

const TABLES = Object.keys(ROWS);

async function readAll() {
  const rows = TABLES.map(async (table) => [table, (await phone.database.execute(`SELECT * FROM ${table}`))[0]?.rows]);
  return Object.fromEntries(await Promise.all(rows));
}

async function dump(): Promise<string> {
  let text = '';
  for await (const piece of database.dumpDataAsJSON()) text += piece;
  return text;
}

const restore = (dump: object, progress: (text: string) => void = () => {}) =>
  database.restoreDataFromJSON([JSON.stringify(dump)], progress);

beforeEach(async () => {
  await phone.database.batch(TABLES.map((table) => ({ sql: `DELETE FROM ${table}` })));
  await phone.database.batch(Object.entries(ROWS).map(([table, row]) => insertInto(table, row)));
});

test('every row of every table comes back as it was', async () => {
  const { rows } = (await phone.database.execute("SELECT name FROM sqlite_master WHERE type = 'table'"))[0] ?? {};
  const own = rows
    ?.map(({ name }) => name)
    .filter((name) => !/FullTextIndex|^sqlite_|^LatestMessages$|^Gone(Chats|Messages)$/.test(name));
  expect(own?.toSorted()).toEqual(TABLES.toSorted());

  const before = await readAll();
  const text = await dump();
  expect(JSON.parse(text).Events).toMatchObject([{ eventDateTime: '2024-05-01T13:45:00.000Z', completed: true }]);
  await phone.database.batch(TABLES.map((table) => ({ sql: `DELETE FROM ${table}` })));
  // Pieces may be cut anywhere.
  await database.restoreDataFromJSON(text.match(/.{1,7}/gs) ?? [], () => {});
  expect(await readAll()).toEqual(before);
  expect(before.ChatHistory).toEqual([ROWS.ChatHistory]);
  expect(await database.getChatHistoryGroups()).toMatchObject([{ sessionId: '@ch_1' }]);
  expect(await database.MEMORY.fts5Search('they met', 'custom-7')).toHaveLength(1);
});

test('a backup has the names that other versions look for', async () => {
  const names = Object.entries(JSON.parse(await dump()) as Record<string, [object]>).map(
    ([list, [record]]) => `${list}: ${Object.keys(record).join(' ')}`,
  );
  expect(names).toEqual(
    expect.arrayContaining([
      'chatHistoryGroup: sessionId name chatType displayPrompt characterId overrideGreeting overrideScene created roleplayId metaData',
      'ChatHistory: id sessionId timestamp message characterId displayName displayMsg imgPath nonLocal',
      'Events: id name eventDateTime completed context',
      'RoleplayScene: id name description image backgroundImage chatBackgroundImage interactivity participants attachedLorebookIds basicMode nonInteractive',
      'RoleplaySceneCharacter: id roleplaySceneId name description',
      'UserCharacterV2: id image backgroundImage chatBackgroundImage chatAnimatedBackgroundImage tavernCharacterCard personalityHubId voiceId enableToolkit temp dynTempRange topP minP sdModelId sdNegativePrompt sdSteps sdCFG allowSendImg imgGenFallbackPhrase alwaysIncludeCharDescInImgPrompt imgPromptPrefix agentIds referenceDocIds',
      'Memories: id sessionId minTimestamp maxTimestamp summary knowledgeGraphJSON characterId frequency rawText rawTextEmbeddingsCreated summaryEmbeddingsCreated',
      'UnreadMessage: id timestamp message characterId sessionId',
      'ReferenceDocuments: id relativePath originalFilename',
      'ReferenceChunks: id referenceDocumentId content leftChildId rightChildId embeddingsCreated',
      'QuickActions: id title prompt instructions characterId',
      'CharImpressions: characterId impression maxTimestamp',
      'ModelBenchmarkRuns: id modelName dateRun timeTakenMs prefillTps decodeTps maxRam maxCpu prompt antiprompt response hardwareAcceleration ngl',
      'CollectedChats: sessionId collectedUntil',
      'HighestIds: name seq',
    ]),
  );
});

test('a backup shows one moment, whatever is written while it is made', async () => {
  const pieces = database.dumpDataAsJSON();
  let text = (await pieces.next()).value;
  await phone.database.batch(TABLES.map((table) => ({ sql: `DELETE FROM ${table}` })));
  for await (const piece of pieces) text += piece;
  expect(JSON.parse(text)).toMatchObject({ ChatHistory: [{ id: 12 }], ReferenceChunks: [{ id: 30 }] });
});

test('on another machine, too, nobody gets the id of a deleted character', async () => {
  await phone.database.execute('DELETE FROM UserCharacterV2');
  const text = await dump();
  await phone.database.execute('DELETE FROM sqlite_sequence');
  await database.restoreDataFromJSON([text], () => {});
  const [inserted] = await phone.database.execute("INSERT INTO UserCharacterV2 (VoiceId) VALUES ('1')");
  expect(inserted?.insertId).toBe(8);
});

test('a field that nobody knows may hold anything', async () => {
  await restore({
    SomethingElse: { a: [1] },
    QuickActions: [{ id: 1, title: 't', prompt: '}],', tags: ['a', { b: 1 }] }],
  });
  expect(await readAll()).toMatchObject({ QuickActions: [{ Title: 't', Prompt: '}],' }] });
});

test('what a dump lacks: characters and references stay, everything else goes', async () => {
  await restore({ ChatHistoryGroup: [{}], ReferenceDocuments: [], ConversationSummary: [] });
  const left = Object.entries(await readAll()).filter(([, rows]) => (rows as object[]).length);
  expect(left.map(([table]) => table)).toEqual(['UserCharacterV2', 'ReferenceDocuments', 'ReferenceChunks']);
});

test('memories of older archives count only without newer ones', async () => {
  const memory = (id: number) => ({
    id,
    sessionId: 's',
    minTimestamp: 1,
    maxTimestamp: 1,
    characterId: 'a',
    rawText: 'x',
  });
  await restore({ ConversationSummary: [memory(1)] });
  expect(await database.MEMORY.countMemories()).toBe(1);
  await restore({ Memories: [], ConversationSummary: [memory(1)] });
  expect(await database.MEMORY.countMemories()).toBe(0);
});

test('each row is told', async () => {
  const told: string[] = [];
  const action = { title: 't', prompt: 'p' };
  await restore({ QuickActions: [action, action, action] }, (text) => told.push(text));
  expect(told).toEqual(['Deleting all data...', ...[1, 2, 3].map((i) => `Importing quick prompts ${i}/3...`)]);
});

test.each([
  ['half a text', '{"ChatHistory": [{"id": 1,', 'JSON'],
  ['another program’s data', '{"entries": []}', 'It holds no data of Veyra.'],
  ['a list that is none', '{"ChatHistory": "x"}', 'Its list "ChatHistory" is damaged.'],
  ['a list within a row', '{"QuickActions": [{"title": ["t"], "prompt": "p"}]}', 'Its list "QuickActions" is damaged.'],
  [
    'a row without its text',
    '{"chatHistoryGroup": [], "ChatHistory": [{"id": 1, "sessionId": "s", "timestamp": 1}]}',
    'ChatHistory.Message',
  ],
  [
    'an id twice',
    `{"QuickActions": [${'{"id": 1, "title": "t", "prompt": "p"},'.repeat(2).slice(0, -1)}]}`,
    'QuickActions.Id',
  ],
])('%s changes nothing', async (_, text, told) => {
  const before = await readAll();
  await expect(database.restoreDataFromJSON([text], () => {})).rejects.toThrow(told);
  expect(await readAll()).toEqual(before);
});

test('paths that lead out of the app’s folders stay behind, their rows don’t', async () => {
  const scene = { name: 'n', description: '', participants: '' };
  await restore({
    RoleplayScene: [
      { id: 1, ...scene, image: 'models/big.gguf', backgroundImage: 'user-characters/../models/big.gguf' },
      {
        id: 2,
        ...scene,
        image: 'user-characters',
        backgroundImage: 'user-characters/a.png',
        chatBackgroundImage: 'none',
      },
    ],
    ChatHistory: [
      { id: 1, sessionId: 's', timestamp: 1, message: 'm', characterId: 'user', imgPath: '../users/a.png' },
    ],
    ReferenceDocuments: [{ id: 4, relativePath: '../agents/model.onnx', originalFilename: 'Notes' }],
    ReferenceChunks: [],
  });
  expect(await database.getAllRoleplayScenes()).toMatchObject([
    { image: null, backgroundImage: null },
    { image: null, backgroundImage: 'user-characters/a.png', chatBackgroundImage: 'none' },
  ]);
  expect(await database.findChatHistoryBySessionId('s')).toMatchObject([{ message: 'm', imgPath: null }]);
  expect(await database.REFERENCES.getAllReferenceDocs()).toMatchObject([{ relativePath: 'missing-4' }]);
});
