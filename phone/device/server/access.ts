import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import { sharedTextIn } from '../../ports/entries.ts';
import { OWN_HOSTS } from '../../ports/links.ts';
import { writeWhole } from '../shared/writeWhole.ts';

/** Enough time for a slow browser to start. */
const KEY_LIFE_MS = 5 * 60_000;

/** Access to the device requires its token, and a request to the device's own address. */
export class Access {
  private readonly usedKeys = new Set<string>();

  private constructor(readonly token: string) {}

  static async read(dataFolder: string, renew: boolean): Promise<Access> {
    const file = join(dataFolder, 'token');
    const stored = existsSync(file) ? readFileSync(file, 'utf8').trim() : '';
    if (stored && !renew) return new Access(stored);
    const token = randomBytes(24).toString('base64url');
    await writeWhole(file, token);
    return new Access(token);
  }

  /** Only allows reading stored files. */
  get fileKey(): string {
    return this.sign('files').slice(0, 32);
  }

  /** Can be exchanged for the token once, within a few minutes. Used where other programs may read the address. */
  createOneTimeKey(): string {
    const key = `once.${Date.now() + KEY_LIFE_MS}.${randomBytes(9).toString('base64url')}`;
    return `${key}.${this.sign(key)}`;
  }

  redeemKey(key: string): boolean {
    const end = key.lastIndexOf('.');
    // The device signs other texts too, such as everybody's challenges.
    const isOurs = key.startsWith('once.') && sameText(key.slice(end + 1), this.sign(key.slice(0, end)));
    if (!isOurs || Number(key.split('.')[1]) < Date.now() || this.usedKeys.has(key)) return false;
    this.usedKeys.add(key);
    return true;
  }

  isToken(token: string | string[] | undefined): boolean {
    return sameText(String(token ?? ''), this.token);
  }

  isFileKey(key: string): boolean {
    return sameText(key, this.fileKey);
  }

  private sign(text: string): string {
    return createHmac('sha256', this.token).update(text).digest('base64url');
  }

  /** Rejects foreign host names that point here (DNS rebinding), and requests from pages of other sites. */
  static isOwnAddress(request: IncomingMessage, port: number): boolean {
    const own = OWN_HOSTS.map((host) => `${host}:${port}`);
    const { host = '', origin } = request.headers;
    return own.includes(host) && (origin === undefined || own.some((address) => origin === `http://${address}`));
  }

  /**
   * Whether another site has opened this page, or another program has with a text in the address. According to headers that
   * only the browser can set.
   */
  static isVisit({ headers }: IncomingMessage, query: URLSearchParams): boolean {
    if (headers['sec-fetch-mode'] !== 'navigate') return false;
    const site = headers['sec-fetch-site'];
    return site === 'cross-site' || site === 'same-site' || (site === 'none' && sharedTextIn(query) !== '');
  }
}

function sameText(given: string, right: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(right)];
  return a.length > 0 && a.length === b.length && timingSafeEqual(a, b);
}
