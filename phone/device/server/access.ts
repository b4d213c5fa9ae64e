import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { writeWhole } from '../shared/writeWhole.ts';

const HOSTS = ['localhost', '127.0.0.1', '[::1]'];
/** A browser that has to start first may take its time. */
const KEY_LIFE_MS = 5 * 60_000;

/** Who may use the device: whoever has the token, and only through the device's own address. */
export class Access {
  private readonly usedKeys = new Set<string>();

  private constructor(readonly token: string) {}

  static read(dataFolder: string, renew: boolean): Access {
    const file = join(dataFolder, 'token');
    const stored = existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
    if (stored && !renew) return new Access(stored);
    const token = randomBytes(24).toString('base64url');
    writeWhole(file, token);
    return new Access(token);
  }

  /** Opens files for reading, and nothing else. */
  get fileKey(): string {
    return this.sign('files').slice(0, 32);
  }

  /** Gives the token to the first who brings it, for a few minutes: for places that others may look into. */
  keyForOnce(): string {
    const key = `once.${Date.now() + KEY_LIFE_MS}.${randomBytes(9).toString('base64url')}`;
    return `${key}.${this.sign(key)}`;
  }

  spend(key: string): boolean {
    const end = key.lastIndexOf('.');
    const isOurs = sameText(key.slice(end + 1), this.sign(key.slice(0, end)));
    if (!isOurs || Number(key.split('.')[1]) < Date.now() || this.usedKeys.has(key)) return false;
    this.usedKeys.add(key);
    return true;
  }

  holds(token: string | string[] | undefined): boolean {
    return sameText(String(token ?? ''), this.token);
  }

  holdsFileKey(key: string): boolean {
    return sameText(key, this.fileKey);
  }

  private sign(text: string): string {
    return createHmac('sha256', this.token).update(text).digest('base64url');
  }

  /** Refuses names that another site let point here, and requests that another site's page sends. */
  static isOwnAddress(request: IncomingMessage, port: number): boolean {
    const own = HOSTS.map((host) => `${host}:${port}`);
    const { host = '', origin } = request.headers;
    return own.includes(host) && (origin === undefined || own.some((address) => origin === `http://${address}`));
  }

  /** Another site leads the user's browser here. The browser says so itself; the site can't prevent it. */
  static isVisit({ headers }: IncomingMessage): boolean {
    return headers['sec-fetch-mode'] === 'navigate' && /^(cross|same)-site$/.test(String(headers['sec-fetch-site']));
  }
}

function sameText(given: string, right: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(right)];
  return a.length > 0 && a.length === b.length && timingSafeEqual(a, b);
}
