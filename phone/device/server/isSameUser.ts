import { existsSync, readFileSync } from 'node:fs';
import type { Socket } from 'node:net';

/** Linux lists all connections with their user ids. */
const TABLES = ['/proc/net/tcp', '/proc/net/tcp6'];
const SYSTEM = 0;

/** Whether the program at the other end belongs to the same user. True when the system doesn't tell. */
export function isSameUser({ remotePort = 0, localPort = 0 }: Socket): boolean {
  const [theirs, ours] = [remotePort, localPort].map((port) => `:${port.toString(16).toUpperCase().padStart(4, '0')}`);
  const lines = TABLES.flatMap((table) => (existsSync(table) ? readFileSync(table, 'utf8').split('\n') : []));
  const users = lines.flatMap((line) => {
    const [, from = '', to = '', , , , , user] = line.trim().split(/\s+/);
    return from.endsWith(String(theirs)) && to.endsWith(String(ours)) ? [Number(user)] : [];
  });
  return users.every((user) => user === SYSTEM || user === process.getuid?.());
}
