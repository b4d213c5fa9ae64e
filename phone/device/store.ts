import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Store } from '../ports/store.ts';
import type { DeviceContext } from './context.ts';
import { openSqlite } from './shared/sqlite.ts';

const NONCE_BYTES = 12;
const TAG_BYTES = 16;

/** Settings and secrets, each value encrypted and bound to its key's name. */
export function createStore({ config, onClose }: DeviceContext): Store {
  const file = join(config.dataFolder, 'store.db');
  const secret = readSecret(join(config.dataFolder, 'store.key'), !existsSync(file));
  const sqlite = openSqlite(file);
  onClose(() => {
    sqlite.close();
  });
  sqlite.exec('CREATE TABLE IF NOT EXISTS Texts (Key TEXT PRIMARY KEY, Value BLOB NOT NULL) WITHOUT ROWID');
  const select = sqlite.prepare<[string], { Value: Buffer }>('SELECT Value FROM Texts WHERE Key = ?');
  const replace = sqlite.prepare('INSERT OR REPLACE INTO Texts (Key, Value) VALUES (?, ?)');
  const remove = sqlite.prepare('DELETE FROM Texts WHERE Key = ?');

  const get = (key: string) => {
    const row = select.get(key);
    return row ? decrypt(secret, key, row.Value) : null;
  };
  return {
    async get(key) {
      return get(key);
    },
    async set(key, text) {
      replace.run(key, encrypt(secret, key, text));
    },
    async remove(key) {
      remove.run(key);
    },
    async getMany(keys) {
      return Object.fromEntries(keys.map((key) => [key, get(key)]));
    },
    async setMany(texts) {
      sqlite.transaction(() => {
        for (const [key, text] of Object.entries(texts)) replace.run(key, encrypt(secret, key, text));
      })();
    },
  };
}

/** The key in its own file. Made once: a new one would leave every stored text unreadable. */
function readSecret(file: string, isNew: boolean): Buffer {
  if (!existsSync(file)) {
    if (!isNew) throw new Error(`${file} is missing. Without it the settings can't be read: put it back.`);
    writeFileSync(file, randomBytes(32), { mode: 0o600, flag: 'wx', flush: true });
  }
  return readFileSync(file);
}

function encrypt(secret: Buffer, key: string, text: string): Buffer {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv('aes-256-gcm', secret, nonce).setAAD(Buffer.from(key));
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), body]);
}

function decrypt(secret: Buffer, key: string, stored: Buffer): string {
  const tag = stored.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES);
  const decipher = createDecipheriv('aes-256-gcm', secret, stored.subarray(0, NONCE_BYTES))
    .setAAD(Buffer.from(key))
    .setAuthTag(tag);
  return decipher.update(stored.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
}
