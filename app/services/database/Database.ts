import { phone } from '../../../phone/ports/phone.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { BenchmarkTable } from './BenchmarkTable.ts';
import { CharImpressionTable } from './CharImpressionTable.ts';
import { ChatTables } from './ChatTables.ts';
import type { DatabaseDump } from './DatabaseDump.ts';
import type { DatabaseRestore } from './DatabaseRestore.ts';
import { DBCharacterService } from './DBCharacterService.ts';
import { DBChatService } from './DBChatService.ts';
import { DBMemoryService } from './DBMemoryService.ts';
import { DBReferenceService } from './DBReferenceService.ts';
import { EventTable } from './EventTable.ts';
import { LATEST_MESSAGES } from './latestMessages.ts';
import { oneRepository } from './oneRepository.ts';
import { QuickActionTable } from './QuickActionTable.ts';
import { RestoreMark } from './RestoreMark.ts';
import { RoleplaySceneTable } from './RoleplaySceneTable.ts';
import { type Connection, executeSqlSuppressErrors } from './sql.ts';
import { TABLES } from './tables.ts';
import { UnreadMessageTable } from './UnreadMessageTable.ts';

const TablesOfItsOwn = oneRepository(
  ChatTables,
  RoleplaySceneTable,
  EventTable,
  UnreadMessageTable,
  QuickActionTable,
  CharImpressionTable,
  BenchmarkTable,
  RestoreMark,
);

/** The one way to the app's database. It is opened once and stays open. */
export class Database extends TablesOfItsOwn {
  private static instance: Promise<Database> | undefined;

  readonly MEMORY: DBMemoryService;
  readonly CHARACTERS: DBCharacterService;
  readonly REFERENCES: DBReferenceService;
  readonly CHAT: DBChatService;

  constructor(db: Connection) {
    super(db);
    this.MEMORY = new DBMemoryService(db);
    this.CHARACTERS = new DBCharacterService(db);
    this.REFERENCES = new DBReferenceService(db);
    this.CHAT = new DBChatService(db);
  }

  dumpDataAsJSON: DatabaseDump['dumpDataAsJSON'] = async () => {
    const { DatabaseDump } = await import('./DatabaseDump.ts');
    return new DatabaseDump(this.db).dumpDataAsJSON();
  };

  restoreDataFromJSON: DatabaseRestore['restoreDataFromJSON'] = async (...given) => {
    const { DatabaseRestore } = await import('./DatabaseRestore.ts');
    await new DatabaseRestore(this.db).restoreDataFromJSON(...given);
  };

  /** Where opening fails, every caller gets the same failure until the app starts anew. */
  static getInstance(): Promise<Database> {
    Database.instance ??= Database.open();
    return Database.instance;
  }

  private static async open(): Promise<Database> {
    try {
      return new Database(await Database.initDB());
    } catch (error) {
      tell('Failed to initialize database', messageOf(error));
      throw error;
    }
  }

  /** Brings the tables up to date, whatever version made them. */
  static async initDB(): Promise<Connection> {
    const connection = phone.database;
    await connection.open('veyra.db');
    // Issued all at once: the phone runs them in this order.
    await Promise.all([
      connection.batch([...TABLES.map((sql) => ({ sql })), ...LATEST_MESSAGES]),
      dropUnread(connection),
      addColumn(connection, 'UnreadMessage', 'SessionId TEXT'),
      addColumn(connection, 'ModelBenchmarkRuns', "HardwareAcceleration TEXT DEFAULT 'CPU'"),
      addColumn(connection, 'ModelBenchmarkRuns', 'NGL INTEGER DEFAULT 0'),
      DBCharacterService.initDb(connection),
      DBMemoryService.initDb(connection),
      DBReferenceService.initDb(connection),
    ]).catch((error) => {
      // What is there can be read, and models deleted to make room; the next start does the rest.
      if (messageOf(error) !== 'No space left') throw error;
      tell('Failed to initialize database', messageOf(error));
    });
    return connection;
  }
}

async function addColumn(connection: Connection, table: string, column: string): Promise<void> {
  await executeSqlSuppressErrors(connection, `ALTER TABLE ${table} ADD COLUMN ${column}`);
}

/** A column that early versions kept. */
async function dropUnread(connection: Connection): Promise<void> {
  const [found] = await connection.execute("SELECT 1 FROM pragma_table_info('ChatHistory') WHERE name = 'Unread'");
  if (found?.rows.length) await executeSqlSuppressErrors(connection, 'ALTER TABLE ChatHistory DROP COLUMN Unread');
}
