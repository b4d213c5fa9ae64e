import { existsSync, readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Linux lists every connection with the user whose program holds it. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];
const SYSTEM = 0;

/** Whether the program at the other end runs for the user of this one, as far as the machine tells. */
export function isSameUser({ remotePort = 0, localPort = 0 }: Socket): boolean {
  const [theirs, ours] = [remotePort, localPort].map((port) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`);
  const lines = TABLES.flatMap((table) => (existsSync(table) ? readFileSync(table, 'utf8').split('\n') : []));
  const users = lines.flatMap((line) => {
    const [, from = '', to = '', , , , , user] = line.trim().split(/\s+/);
    return from.endsWith(String(theirs)) && to.endsWith(String(ours)) ? [Number(user)] : [];
  });
  return users.every((user) => user === SYSTEM || user === process.getuid?.());
}
