import type { Database } from '../../database/Database.ts';
import type { ChatCore } from './ChatCore.ts';
import type { ChatMessage } from './ChatState.ts';

const SAVE_EVERY_MS = 1000;
const LONGEST_RETRY_MS = 30_000;

/** One message on its way to the store. */
interface Save {
  /** 0 until it has a row. */
  rowId: number;
  /** The next write takes the row's place: it is another version of the message. */
  isRenewed: boolean;
  /** Not written yet. */
  latest: ChatMessage | undefined;
  lastWrite: number;
  failures: number;
  timer: ReturnType<typeof setTimeout> | undefined;
  /** The write that runs; the next one waits for it. */
  writing: Promise<void>;
}

/**
 * Writes messages that change while they are shown: at least once a second, each by itself. What can't be written is
 * tried again, also when the chat has closed meanwhile.
 */
export class MessageSaver {
  private readonly saves = new Map<string, Save>();
  /** Times of messages that may be stored, though the phone never said so. */
  private readonly unsure = new Set<number>();
  private isAbandoned = false;

  constructor(private readonly core: ChatCore) {}

  /** For a message that goes nowhere without its row. Where this fails, the message must not turn up later. */
  async insert(message: ChatMessage): Promise<ChatMessage> {
    const { unsure } = this;
    const { sessionId, timestamp } = message;
    const database = await this.core.database();
    for (const time of unsure) {
      const lost = await database.findChatHistoryBySessionId(sessionId, time - 1, time);
      for (const { id } of lost) await database.deleteChatHistoryById(id);
      unsure.delete(time);
    }
    unsure.add(timestamp);
    const [inserted] = await database.insertChatHistory(message);
    unsure.delete(timestamp);
    return { ...message, id: inserted?.insertId ?? message.id };
  }

  /** Steady changes are written once a second, the first one at once. */
  saveSoon(message: ChatMessage): void {
    const save = this.saveOf(message);
    save.latest = message;
    save.timer ??= setTimeout(() => this.write(save), Math.max(0, save.lastWrite + SAVE_EVERY_MS - Date.now()));
  }

  /** Done when it is written, or when that failed for now. */
  saveNow(message: ChatMessage): Promise<void> {
    const save = this.saveOf(message);
    save.latest = message;
    return this.write(save);
  }

  /** Another version takes the place of the stored one, which has stood there until now. */
  replace(message: ChatMessage): Promise<void> {
    this.saveOf(message).isRenewed = true;
    return this.saveNow(message);
  }

  async flush(): Promise<void> {
    await Promise.all([...this.saves.values()].map((save) => (save.latest ? this.write(save) : save.writing)));
  }

  /** Nothing more is written for the message either. */
  async delete(message: ChatMessage): Promise<void> {
    const save = this.saveOf(message);
    drop(save);
    await save.writing;
    // The write that ran may have failed and asked for another try.
    drop(save);
    this.saves.delete(message.key);
    if (save.rowId) await (await this.core.database()).deleteChatHistoryById(save.rowId);
  }

  /** The chat was deleted: nothing more of it is written. */
  abandon(): void {
    this.isAbandoned = true;
  }

  private saveOf({ key, id }: ChatMessage): Save {
    const known = this.saves.get(key);
    if (known) return known;
    const save: Save = {
      rowId: Math.max(id, 0),
      isRenewed: false,
      latest: undefined,
      lastWrite: 0,
      failures: 0,
      timer: undefined,
      writing: Promise.resolve(),
    };
    this.saves.set(key, save);
    return save;
  }

  private write(save: Save): Promise<void> {
    clearTimeout(save.timer);
    save.timer = undefined;
    save.lastWrite = Date.now();
    save.writing = save.writing.then(() => this.writeLatest(save));
    return save.writing;
  }

  private async writeLatest(save: Save): Promise<void> {
    const message = save.latest;
    if (!message || this.isAbandoned) return;
    save.latest = undefined;
    try {
      const database = await this.core.database();
      if (save.failures) await this.findLostRow(database, save, message);
      await this.store(database, save, message);
      save.failures = 0;
    } catch (error) {
      console.warn('A message could not be saved yet:', error);
      save.latest ??= message;
      const wait = Math.min(SAVE_EVERY_MS * 2 ** save.failures++, LONGEST_RETRY_MS);
      save.timer ??= setTimeout(() => this.write(save), wait);
    }
  }

  private async store(database: Database, save: Save, message: ChatMessage): Promise<void> {
    if (save.rowId && !save.isRenewed) {
      await database.updateChatHistoryMessage({ ...message, id: save.rowId });
      return;
    }
    const results = save.rowId
      ? await database.replaceChatHistoryMessage(save.rowId, message)
      : await database.insertChatHistory(message);
    this.takeRow(save, message, results.at(-1)?.insertId ?? 0);
  }

  /** The device may have gone between writing a row and saying so. Times are unique within a chat. */
  private async findLostRow(database: Database, save: Save, message: ChatMessage): Promise<void> {
    if (save.rowId && !save.isRenewed) return;
    const { sessionId, timestamp } = message;
    const [row] = await database.findChatHistoryBySessionId(sessionId, timestamp - 1, timestamp);
    if (row) this.takeRow(save, message, row.id);
  }

  private takeRow(save: Save, { key }: ChatMessage, rowId: number): void {
    save.rowId = rowId;
    save.isRenewed = false;
    this.core.change(key, { id: rowId });
  }
}

function drop(save: Save): void {
  clearTimeout(save.timer);
  save.timer = undefined;
  save.latest = undefined;
}
