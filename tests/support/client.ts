import { WebSocket } from 'ws';
import type { Message } from '../../phone/ports/wire.ts';
import { WireEnd } from '../../phone/ports/wireEnd.ts';

/** A page without a browser: calls the device's ports over the socket. `save` is its last work when another comes. */
export async function connectClient(
  port: number,
  token: string,
  headers: Record<string, string> = {},
  save: (page: { call(name: string, ...args: unknown[]): Promise<unknown> }) => Promise<void> = async () => {},
) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/phone`, ['veyra', token], { headers });
  socket.binaryType = 'arraybuffer';
  const end = new WireEnd((data) => socket.send(data));
  const waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  const others: Message[] = [];
  const hello = new Promise<string[]>((resolve, reject) => {
    socket.on('error', reject);
    socket.on('message', (data: ArrayBuffer, isBinary) => {
      const message = end.receive(isBinary ? data : Buffer.from(data).toString());
      if (message?.kind === 'hello') resolve(message.ports);
      else if (message?.kind === 'result') waiting.get(message.id)?.resolve(message.value);
      else if (message?.kind === 'failure') waiting.get(message.id)?.reject(new Error(message.message));
      else if (message) others.push(message);
      if (message?.kind === 'replaced') save({ call }).then(() => socket.close());
    });
  });
  let next = 0;
  const call = (name: string, ...args: unknown[]) => {
    const [calledPort = '', operation = ''] = name.split('.');
    const id = next++;
    return new Promise<unknown>((resolve, reject) => {
      waiting.set(id, { resolve, reject });
      end.send({ kind: 'call', id, port: calledPort, operation, args });
    });
  };
  const ports = await hello;
  return {
    ports,
    others,
    socket,
    call,
    /** What comes then stands in `others`. */
    listen: (port: string, event: string) => end.send({ kind: 'listen', port, event }),
    /** Ends what still waits for an answer. */
    fail(message: string) {
      for (const call of waiting.values()) call.reject(new Error(message));
      waiting.clear();
    },
    close: () => socket.close(),
  };
}
