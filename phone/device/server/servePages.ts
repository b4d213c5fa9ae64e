import type { WebSocket } from 'ws';
import type { Device } from '../device.ts';
import { serveCalls } from './calls.ts';

/** So long a page may save what it holds before another takes its place. */
const LONGEST_FAREWELL_MS = 2000;

/** One page is the app: a second one takes over, once the first was told and has saved the newest typing. */
export function servePages(device: Device, build: string): (socket: WebSocket) => void {
  let current: { socket: WebSocket; finish(): void } | undefined;
  let lastTurn: Promise<void> = Promise.resolve();

  const letGo = (socket: WebSocket) => {
    if (current?.socket !== socket) return;
    current.finish();
    current = undefined;
    device.page.detach();
  };
  const replace = async (first: WebSocket) => {
    first.send(JSON.stringify({ kind: 'replaced' }));
    await new Promise<void>((resolve) => {
      const patience = setTimeout(resolve, LONGEST_FAREWELL_MS);
      first.once('close', () => {
        clearTimeout(patience);
        resolve();
      });
    });
    letGo(first);
    first.close();
  };
  const takeOver = async (socket: WebSocket) => {
    if (current) await replace(current.socket);
    if (socket.readyState !== socket.OPEN) return;
    current = { socket, finish: serveCalls(socket, device.ports, build) };
    device.page.attach();
  };
  return (socket) => {
    socket.on('error', () => {});
    socket.on('close', () => letGo(socket));
    lastTurn = lastTurn.then(() => takeOver(socket)).catch((error) => console.error('A page could not begin:', error));
  };
}
