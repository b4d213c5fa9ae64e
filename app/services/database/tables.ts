/** The tables of `Database` itself, as they were first made. Times are milliseconds since the epoch, flags 0 or 1. INTEGER columns keep fractions as they are. */
export const TABLES = [
  `CREATE TABLE IF NOT EXISTS ChatHistoryGroup (
    SessionId TEXT PRIMARY KEY,
    Name TEXT NOT NULL,
    ChatType INTEGER NOT NULL,
    DisplayPrompt TEXT,
    CharacterId TEXT,
    OverrideGreeting TEXT,
    RoleplayId INTEGER,
    MetaData TEXT,
    OverrideScene TEXT,
    Created INTEGER DEFAULT 0
  )`,
  `CREATE TABLE IF NOT EXISTS ChatHistory (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    SessionId TEXT NOT NULL,
    Timestamp INTEGER NOT NULL,
    Message TEXT NOT NULL,
    CharacterId TEXT NOT NULL,
    DisplayName TEXT,
    DisplayMsg TEXT,
    ImgPath TEXT,
    NonLocal INTEGER NOT NULL DEFAULT 0
  )`,
  'CREATE INDEX IF NOT EXISTS ChatHistory_Timestamp_Index ON ChatHistory (Timestamp)',
  // Opening a chat and listing all chats look for the newest messages of a session, character screens for theirs.
  'CREATE INDEX IF NOT EXISTS ChatHistory_SessionId_Index ON ChatHistory (SessionId, Timestamp)',
  'CREATE INDEX IF NOT EXISTS ChatHistory_CharacterId_Index ON ChatHistory (CharacterId, Timestamp)',
  'CREATE INDEX IF NOT EXISTS ChatHistory_CharacterId_SessionId_Index ON ChatHistory (CharacterId, SessionId)',
  'CREATE INDEX IF NOT EXISTS ChatHistory_ImgPath_Index ON ChatHistory (ImgPath) WHERE ImgPath IS NOT NULL',
  `CREATE TABLE IF NOT EXISTS Events (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    Name TEXT NOT NULL,
    EventDateTime DATETIME,
    Completed INTEGER DEFAULT 0,
    Context TEXT
  )`,
  `CREATE TABLE IF NOT EXISTS RoleplayScene (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    Name TEXT NOT NULL,
    Description TEXT NOT NULL,
    Image TEXT,
    BackgroundImage TEXT,
    ChatBackgroundImage TEXT,
    NonInteractive INTEGER DEFAULT 0,
    Interactivity TEXT,
    Participants TEXT,
    AttachedLorebookIds TEXT,
    BasicMode INTEGER DEFAULT 0
  )`,
  `CREATE TABLE IF NOT EXISTS RoleplaySceneCharacter (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    RoleplaySceneId INTEGER NOT NULL,
    Name TEXT NOT NULL,
    Description TEXT
  )`,
  `CREATE TABLE IF NOT EXISTS UnreadMessage (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    Timestamp INTEGER NOT NULL,
    Message TEXT NOT NULL,
    CharacterId TEXT NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS QuickActions (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    Title TEXT NOT NULL,
    Prompt TEXT NOT NULL,
    Instructions TEXT,
    CharacterId TEXT
  )`,
  `CREATE TABLE IF NOT EXISTS CharImpressions (
    CharacterId TEXT PRIMARY KEY,
    Impression TEXT NOT NULL,
    MaxTimestamp INTEGER NOT NULL
  )`,
  `CREATE TABLE IF NOT EXISTS ModelBenchmarkRuns (
    Id INTEGER PRIMARY KEY AUTOINCREMENT,
    ModelName TEXT NOT NULL,
    DateRun TEXT NOT NULL,
    TimeTakenMs INTEGER NOT NULL,
    PrefillTps INTEGER NOT NULL,
    DecodeTps INTEGER NOT NULL,
    MaxRam INTEGER NOT NULL,
    MaxCpu INTEGER NOT NULL,
    Prompt TEXT NOT NULL,
    Antiprompt TEXT NOT NULL,
    Response TEXT NOT NULL
  )`,
  'CREATE INDEX IF NOT EXISTS ModelBenchmarkRuns_ModelName_Index ON ModelBenchmarkRuns (ModelName)',
];
