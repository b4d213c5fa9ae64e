import { setTimeout as wait } from 'node:timers/promises';
import type { WebSocket } from 'ws';
import type { Events } from '../../ports/events.ts';
import type { Phone, PortName } from '../../ports/phone.ts';
import { errorText, WireEndpoint } from '../../ports/WireEndpoint.ts';
import type { Message } from '../../ports/wire.ts';
import type { RedeliversEvents } from '../shared/BufferedEmitter.ts';

type Operation = (...args: unknown[]) => Promise<unknown>;
type Call = Extract<Message, { kind: 'call' }>;

/** Members of ports that pages must not call. */
const OWN = new Set(['on', 'emit', 'hasListeners', 'redeliver', 'constructor']);
/** The WebSocket status for invalid data. */
const UNREADABLE = 1007;
/** In bytes. More data than this isn't buffered for the page. */
const MOST_WAITING = 1 << 24;
const DRAINS_IN_MS = 10;

/**
 * Serves the device's ports to one page until its socket closes. Calls start in the order sent. Returns a function that
 * stops it earlier; later messages are ignored.
 */
export function serveCalls(socket: WebSocket, ports: Partial<Phone>, version: string): () => void {
  const end = new WireEndpoint(
    (data) => socket.send(data),
    () => drained(socket),
  );
  const listening = new Map<string, () => void>();
  /** Events that the page hasn't confirmed yet, oldest first, with functions that return them to their port. */
  const unheard = new Map<number, () => void>();
  let nextReceipt = 0;
  let isOver = false;

  const answer = async ({ id, port, operation, args }: Call) => {
    try {
      const value = await operationOf(ports, port, operation)(...args);
      end.send({ kind: 'result', id, value });
    } catch (error) {
      end.send({ kind: 'failure', id, message: errorText(error) });
    }
  };

  const listen = (port: string, event: string) => {
    const events = ports[port as PortName] as (Events<Record<string, unknown>> & Partial<RedeliversEvents>) | undefined;
    if (typeof events?.on !== 'function') return;
    const stop = events.on(event, (payload, origin) => {
      const receipt = events.redeliver && nextReceipt++;
      if (receipt !== undefined) unheard.set(receipt, () => events.redeliver?.(event, payload));
      end.send({ kind: 'event', port, event, payload, origin, receipt });
    });
    listening.set(`${port}.${event}`, stop);
  };
  const unlisten = (name: string) => {
    listening.get(name)?.();
    listening.delete(name);
  };

  const hear = (message: Message | undefined) => {
    if (message?.kind === 'call') answer(message);
    if (message?.kind === 'listen') listen(message.port, message.event);
    if (message?.kind === 'heard') unheard.delete(message.receipt);
    if (message?.kind === 'unlisten') unlisten(`${message.port}.${message.event}`);
  };
  socket.on('message', (data: Buffer | ArrayBuffer, isBinary) => {
    if (isOver) return;
    try {
      hear(end.receive(isBinary ? exactBuffer(data) : data.toString()));
    } catch (error) {
      console.error('A broken message ended the connection:', errorText(error));
      // The page's pending calls fail, and it reconnects.
      socket.close(UNREADABLE);
    }
  });
  const finish = () => {
    isOver = true;
    for (const name of [...listening.keys()]) unlisten(name);
    for (const giveBack of [...unheard.values()].reverse()) giveBack();
    unheard.clear();
    end.close('The page is gone.');
  };
  socket.on('close', finish);
  end.send({ kind: 'hello', ports: Object.keys(ports), version });
  return finish;
}

export function operationOf(ports: Partial<Phone>, port: string, name: string): Operation {
  const served = Object.hasOwn(ports, port)
    ? (ports[port as PortName] as unknown as Record<string, unknown>)
    : undefined;
  const operation = served && !OWN.has(name) && !(name in Object.prototype) ? served[name] : undefined;
  if (typeof operation !== 'function') throw new Error(`This phone has no "${port}.${name}".`);
  return operation.bind(served) as Operation;
}

/** Waits while too much data is buffered for the page. */
async function drained(socket: WebSocket): Promise<void> {
  while (socket.readyState === socket.OPEN && socket.bufferedAmount > MOST_WAITING) await wait(DRAINS_IN_MS);
}

function exactBuffer(data: Buffer | ArrayBuffer): ArrayBuffer {
  if (data instanceof ArrayBuffer) return data;
  return data.buffer.slice(data.byteOffset, data.byteOffset + data.byteLength) as ArrayBuffer;
}
