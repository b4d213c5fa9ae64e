import { WebSocket } from 'ws';
import { PendingCalls } from '../../phone/ports/PendingCalls.ts';
import { WireEndpoint } from '../../phone/ports/WireEndpoint.ts';
import type { Message } from '../../phone/ports/wire.ts';

/**
 * A client without a browser, which calls the device over the socket. `save` is called before another client replaces
 * it.
 */
export async function connectClient(
  port: number,
  token: string,
  headers: Record<string, string> = {},
  save: (page: { call(name: string, ...args: unknown[]): Promise<unknown> }) => Promise<void> = async () => {},
) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/phone`, ['veyra', token], { headers });
  socket.binaryType = 'arraybuffer';
  const end = new WireEndpoint((data) => socket.send(data));
  const calls = new PendingCalls();
  const others: Message[] = [];
  const hello = new Promise<string[]>((resolve, reject) => {
    socket.on('error', reject);
    socket.on('close', () => calls.failAll(new Error('Another page has taken over the device, or it has ended.')));
    socket.on('message', (data: ArrayBuffer, isBinary) => {
      const message = end.receive(isBinary ? data : Buffer.from(data).toString());
      if (message?.kind === 'hello') resolve(message.ports);
      else if (message?.kind === 'result') calls.settle({ id: message.id, result: message.value });
      else if (message?.kind === 'failure') calls.settle({ id: message.id, error: message.message });
      else if (message) others.push(message);
      if (message?.kind === 'replaced') save({ call }).then(() => socket.close());
    });
  });
  const call = (name: string, ...args: unknown[]) => {
    const [calledPort = '', operation = ''] = name.split('.');
    return calls.add<unknown>((id) => end.send({ kind: 'call', id, port: calledPort, operation, args }));
  };
  const ports = await hello;
  return {
    ports,
    others,
    socket,
    call,
    /** What comes then stands in `others`. */
    listen: (port: string, event: string) => end.send({ kind: 'listen', port, event }),
    /** Cancels pending calls. */
    fail: (message: string) => calls.failAll(new Error(message)),
    close: () => socket.close(),
  };
}
