/*
 * Keeps texts in a SQLite table, each encrypted with AES-256-GCM under one secret that lives in a
 * separate file beside the database. At the start the table is created first, then the secret is
 * checked against the stored rows, and a new secret is made only when there are no rows to lose.
 * After that, reads decrypt one row at a time, while writes encrypt, store and then ask for the
 * log to be emptied. Both files belong together: without the matching secret the rows can't be
 * read.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type Sqlite from 'better-sqlite3';
import type { Store } from '../ports/store.ts';
import type { DeviceContext } from './context.ts';
import { emptyLog, explainErrors, logEmptier, openSqlite } from './shared/sqlite.ts';
import { writeWhole } from './shared/writeWhole.ts';

const KEY_BYTES = 32;
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Settings and secrets. Each value is encrypted and only valid for its key. */
export async function createStore({ config, onClose }: DeviceContext): Promise<Store> {
  const file = join(config.dataFolder, 'store.db');
  const sqlite = openSqlite(file);
  const inFile = <Result>(action: () => Result) => explainErrors(file, action);
  const log = logEmptier(() => emptyLog(sqlite));
  // After a crash, it is still waiting for that.
  log.soon();
  onClose(() => {
    // Stopped before the database closes, because the emptying works on `sqlite`.
    log.stop();
    sqlite.close();
  });
  inFile(() =>
    sqlite.exec('CREATE TABLE IF NOT EXISTS Texts (Key TEXT PRIMARY KEY, Value BLOB NOT NULL) WITHOUT ROWID'),
  );
  const keyFile = join(config.dataFolder, 'store.key');
  // Runs after the table exists, since `readSecret` selects from it. A throw there must not reach
  // `makeSecret`, which would replace the file and make the stored rows unreadable.
  const secret = inFile(() => readSecret(keyFile, sqlite)) ?? (await makeSecret(keyFile));
  const select = sqlite.prepare<[string], Stored>('SELECT Key, Value FROM Texts WHERE Key = ?');
  const replace = sqlite.prepare('INSERT OR REPLACE INTO Texts (Key, Value) VALUES (?, ?)');
  const remove = sqlite.prepare('DELETE FROM Texts WHERE Key = ?');

  /** A damaged value counts as missing. */
  const get = (key: string) => {
    const row = inFile(() => select.get(key));
    if (!row) return null;
    const text = decrypt(secret, row);
    if (text === undefined) console.error(`The setting "${key}" is damaged and counts as missing.`);
    return text ?? null;
  };
  return {
    async get(key) {
      return get(key);
    },
    async set(key, text) {
      inFile(() => replace.run(key, encrypt(secret, key, text)));
      log.soon();
    },
    async remove(key) {
      inFile(() => remove.run(key));
      log.soon();
    },
    async getMany(keys) {
      return Object.fromEntries(keys.map((key) => [key, get(key)]));
    },
    async setMany(texts) {
      // All texts are written in one transaction, so an error on one of them leaves none of the
      // new values behind.
      const replaceAll = sqlite.transaction(() => {
        for (const [key, text] of Object.entries(texts)) replace.run(key, encrypt(secret, key, text));
      });
      inFile(replaceAll);
      log.soon();
    },
  };
}

interface Stored {
  Key: string;
  Value: Buffer;
}

/** Undefined when a new secret can be created, because no value is encrypted with the old one. */
function readSecret(file: string, sqlite: Sqlite.Database): Buffer | undefined {
  const secret = existsSync(file) ? readFileSync(file) : undefined;
  const texts = sqlite.prepare<[], Stored>('SELECT Key, Value FROM Texts').iterate();
  let isUsed = false;
  for (const text of texts) {
    isUsed = true;
    // One value that decrypts proves that the secret fits, so a single damaged row doesn't block
    // the whole store.
    if (secret?.length === KEY_BYTES && decrypt(secret, text) !== undefined) return secret;
  }
  if (isUsed) {
    const fault = secret ? "doesn't fit the stored settings" : 'is missing';
    throw new Error(
      `${file} ${fault}. Put the right one back, or move store.db away from its folder to begin with new settings.`,
    );
  }
  return secret?.length === KEY_BYTES ? secret : undefined;
}

async function makeSecret(file: string): Promise<Buffer> {
  const secret = randomBytes(KEY_BYTES);
  await writeWhole(file, secret);
  return secret;
}

/**
 * The result is the nonce, the tag and then the encrypted text, so "abc" takes 12 + 16 + 3 = 31
 * bytes. `decrypt` cuts at the same places.
 */
function encrypt(secret: Buffer, key: string, text: string): Buffer {
  // A new nonce for each value, because GCM loses its protection when a nonce repeats under the
  // same secret.
  const nonce = randomBytes(NONCE_BYTES);
  // The key is authenticated too, so a value copied to another key's row no longer decrypts.
  const cipher = createCipheriv('aes-256-gcm', secret, nonce).setAAD(Buffer.from(key));
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), body]);
}

/** Nothing when the text is damaged, or was encrypted with another key. */
function decrypt(secret: Buffer, { Key, Value }: Stored): string | undefined {
  try {
    const tag = Value.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES);
    const decipher = createDecipheriv('aes-256-gcm', secret, Value.subarray(0, NONCE_BYTES))
      .setAAD(Buffer.from(Key))
      .setAuthTag(tag);
    // `final` throws when the tag doesn't match, so text from `update` is not returned unchecked.
    return decipher.update(Value.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
  } catch {
    return undefined;
  }
}
