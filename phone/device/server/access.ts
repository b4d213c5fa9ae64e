import { createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';

const HOSTS = ['localhost', '127.0.0.1', '[::1]'];

/** Who may use the device: whoever has the token, and only through the device's own address. */
export class Access {
  private constructor(readonly token: string) {}

  static read(dataFolder: string, renew: boolean): Access {
    const file = join(dataFolder, 'token');
    if (renew || !existsSync(file)) {
      writeFileSync(file, randomBytes(24).toString('base64url'), { mode: 0o600 });
    }
    return new Access(readFileSync(file, 'utf8').trim());
  }

  /** Opens files for reading, and nothing else. */
  get fileKey(): string {
    return createHmac('sha256', this.token).update('files').digest('base64url').slice(0, 32);
  }

  holds(token: string | string[] | undefined): boolean {
    return sameText(String(token ?? ''), this.token);
  }

  holdsFileKey(key: string): boolean {
    return sameText(key, this.fileKey);
  }

  /** Refuses names that another site let point here, and requests that another site's page sends. */
  static isOwnAddress(request: IncomingMessage, port: number): boolean {
    const own = HOSTS.map((host) => `${host}:${port}`);
    const { host = '', origin } = request.headers;
    return own.includes(host) && (origin === undefined || own.some((address) => origin === `http://${address}`));
  }
}

function sameText(given: string, right: string): boolean {
  const [a, b] = [Buffer.from(given), Buffer.from(right)];
  return a.length === b.length && timingSafeEqual(a, b);
}
