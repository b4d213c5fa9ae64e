import { expect, test } from 'vitest';
import { phone } from '../../../phone/ports/phone.ts';
import { Database } from './Database.ts';

/** The tables of an early version. */
const OLD = [
  `CREATE TABLE ChatHistoryGroup (SessionId TEXT PRIMARY KEY, Name TEXT NOT NULL, ChatType INTEGER NOT NULL,
    DisplayPrompt TEXT, CharacterId TEXT, OverrideGreeting TEXT, RoleplayId INTEGER, MetaData TEXT, OverrideScene TEXT,
    Created INTEGER DEFAULT 0)`,
  `CREATE TABLE ChatHistory (Id INTEGER PRIMARY KEY AUTOINCREMENT, SessionId TEXT NOT NULL, Timestamp INTEGER NOT NULL,
    Message TEXT NOT NULL, CharacterId TEXT NOT NULL, DisplayName TEXT, DisplayMsg TEXT, ImgPath TEXT,
    NonLocal INTEGER NOT NULL DEFAULT 0, Unread INTEGER NOT NULL DEFAULT 0)`,
  `CREATE TABLE UnreadMessage (Id INTEGER PRIMARY KEY AUTOINCREMENT, Timestamp INTEGER NOT NULL, Message TEXT NOT NULL,
    CharacterId TEXT NOT NULL)`,
  `CREATE TABLE ModelBenchmarkRuns (Id INTEGER PRIMARY KEY AUTOINCREMENT, ModelName TEXT NOT NULL, DateRun TEXT NOT NULL,
    TimeTakenMs INTEGER NOT NULL, PrefillTps INTEGER NOT NULL, DecodeTps INTEGER NOT NULL, MaxRam INTEGER NOT NULL,
    MaxCpu INTEGER NOT NULL, Prompt TEXT NOT NULL, Antiprompt TEXT NOT NULL, Response TEXT NOT NULL)`,
  `INSERT INTO ChatHistoryGroup (SessionId, Name, ChatType, MetaData)
    VALUES ('s', 'Old chat', 0, '{"modelPath":"http://anna:secret@server/v1?key=1","a":1}')`,
  `INSERT INTO ChatHistory (SessionId, Timestamp, Message, CharacterId, Unread) VALUES ('s', 5, 'Hello', 'veyra', 1)`,
  `INSERT INTO UnreadMessage (Timestamp, Message, CharacterId) VALUES (5, 'Hey', 'veyra')`,
  `CREATE TABLE Memories (Id INTEGER PRIMARY KEY AUTOINCREMENT, SessionId TEXT NOT NULL, MinTimestamp INTEGER NOT NULL,
    MaxTimestamp INTEGER NOT NULL, Summary TEXT, KnowledgeGraphJSON TEXT, CharacterId TEXT, Frequency INTEGER DEFAULT 0,
    RawText TEXT, RawTextEmbeddingsCreated INTEGER DEFAULT 0, SummaryEmbeddingsCreated INTEGER DEFAULT 0)`,
  `CREATE VIRTUAL TABLE Memories_FullTextIndex USING fts5(Summary, KnowledgeGraphJSON, RawText, content='Memories',
    content_rowid='Id')`,
  `CREATE TRIGGER memories_ai AFTER INSERT ON Memories BEGIN
    INSERT INTO Memories_FullTextIndex (rowid, Summary, KnowledgeGraphJSON, RawText)
    VALUES (new.Id, new.Summary, new.KnowledgeGraphJSON, new.RawText); END`,
  `INSERT INTO Memories (SessionId, MinTimestamp, MaxTimestamp, RawText, CharacterId)
    VALUES ('s', 1, 2, 'Grandmother keeps bees', 'veyra'), ('s', 3, 4, 'Żegluga w Norwegii, Łódź', 'veyra')`,
  `INSERT INTO ModelBenchmarkRuns VALUES (1, 'm', '', 1, 10.5, 1, 1, 1, '', '', '')`,
];

test('a database made by an older version opens and keeps its rows', async () => {
  await phone.database.open('veyra.db');
  await phone.database.batch(OLD.map((sql) => ({ sql })));

  const database = await Database.getInstance();
  expect(await database.getChatHistoryGroups()).toMatchObject([
    { name: 'Old chat', latestChatMsg: 'Hello', metaData: '{"modelPath":"http://server/v1","a":1}' },
  ]);
  expect(await database.getAllUnreadMessages()).toMatchObject([{ message: 'Hey', sessionId: null }]);
  const run = await database.findModelBenchmarkRunById(1);
  expect(run).toMatchObject({ prefillTps: 10.5, hardwareAcceleration: 'CPU', ngl: 0 });
  const [message] = await phone.database.execute('SELECT * FROM ChatHistory');
  expect(message?.rows[0]).not.toHaveProperty('Unread');

  expect(await database.MEMORY.fts5Search('grandmother', 'veyra')).toMatchObject([{ id: 1 }]);
  await database.MEMORY.replaceRawTexts([{ id: 1, rawText: '' }]);
  expect(await database.MEMORY.fts5Search('grandmother', 'veyra')).toEqual([]);
  expect(await database.MEMORY.fts5Search('lodz', 'veyra')).toMatchObject([{ id: 2 }]);

  // The next start changes nothing.
  const schemaVersion = () => phone.database.execute('PRAGMA schema_version');
  const before = await schemaVersion();
  await Database.initDB();
  expect(await schemaVersion()).toEqual(before);
  expect(await database.getNumberOfChatHistoryMessages()).toBe(1);
});
