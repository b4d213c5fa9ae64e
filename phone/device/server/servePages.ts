import type { WebSocket } from 'ws';
import { inTurn } from '../../ports/inTurn.ts';
import type { Device } from '../device.ts';
import { serveCalls } from './calls.ts';

/** A page that is replaced has this time to save its data. */
const LONGEST_SAVE_MS = 2000;

/** Only one page is connected at a time. A new one replaces it after the old one has saved its data. */
export function servePages(device: Device, version: string): (socket: WebSocket) => void {
  let current: { socket: WebSocket; finish(): void } | undefined;

  const release = (socket: WebSocket) => {
    if (current?.socket !== socket) return;
    current.finish();
    current = undefined;
    device.page.detach();
  };
  const replace = async (first: WebSocket) => {
    first.send(JSON.stringify({ kind: 'replaced' }));
    await new Promise<void>((resolve) => {
      const patience = setTimeout(resolve, LONGEST_SAVE_MS);
      first.once('close', () => {
        clearTimeout(patience);
        resolve();
      });
    });
    release(first);
    first.close();
  };
  const takeOver = async (socket: WebSocket) => {
    if (current) await replace(current.socket);
    if (socket.readyState !== socket.OPEN) return;
    current = { socket, finish: serveCalls(socket, device.ports, version) };
    device.page.attach();
  };
  return (socket) => {
    socket.on('error', () => {});
    socket.on('close', () => release(socket));
    inTurn(device, () => takeOver(socket)).catch((error) => console.error('A page could not begin:', error));
  };
}
