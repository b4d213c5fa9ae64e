/*
 * Plays the device with a fake WebSocket and checks how a `Connection` leaves when another page
 * takes over. Each save starts only after the one before is answered, so the connection must
 * notice new saves while it waits for old ones.
 */
import { expect, test, vi } from 'vitest';
import type { Message } from '../ports/wire.ts';
import { Connection } from './connection.ts';

vi.mock('./deviceToken.ts', () => ({ findToken: async () => 'token', isVisit: () => false }));

/** The device's end. It answers when the test tells it to. */
class Socket {
  /**
   * The connection compares `readyState` with `WebSocket.OPEN`, and this class stands in for
   * `WebSocket`.
   */
  static readonly OPEN = 1;
  static current: Socket;
  readonly readyState = Socket.OPEN;
  readonly calls: Extract<Message, { kind: 'call' }>[] = [];
  onmessage = (_event: { data: string }) => {};
  onclose = () => {};
  constructor() {
    Socket.current = this;
  }
  send(data: string): void {
    this.calls.push(JSON.parse(data));
  }
  tell(message: Message): void {
    this.onmessage({ data: JSON.stringify(message) });
  }
  close(): void {
    this.onclose();
  }
}

test('a page that another one replaces waits for its last saves, and rests meanwhile', async () => {
  let tasks = 0;
  const Channel = MessageChannel;
  vi.stubGlobal('WebSocket', Socket);
  // Not an arrow function, because it is called with `new`. `Channel` was kept beforehand;
  // otherwise this would call itself.
  vi.stubGlobal('MessageChannel', function count() {
    tasks++;
    return new Channel();
  });
  const connection = new Connection();
  const opened = connection.open();
  // The socket is created only after `findToken` has resolved.
  await vi.waitFor(() => expect(Socket.current).toBeDefined());
  const { current: device } = Socket;
  device.tell({ kind: 'hello', ports: ['store'], version: '1' });
  await opened;
  const store = connection.port('store');
  // Such a call may take long, and isn't waited for.
  connection
    .port('LlamaCpp')
    .accelerators()
    .catch(() => {});
  const begun = store.set('draft', 'Go');
  connection.on('leaving', async () => {
    await begun;
    await store.set('draft', 'Good');
    await store.set('draft', 'Good night');
  });

  device.tell({ kind: 'replaced' });
  for (const words of ['Go', 'Good', 'Good night']) {
    await vi.waitFor(() => expect(device.calls.at(-1)?.args).toEqual(['draft', words]));
    // Gives the connection time to close too early, or to spin while it waits.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(connection.state).toBe('connected');
    device.tell({ kind: 'result', id: device.calls.at(-1)?.id ?? 0, value: null });
  }
  await vi.waitFor(() => expect(connection.state).toBe('replaced'));
  // `nextTask` opens one channel per round of waiting, and three saves need about three rounds. A
  // loop that didn't rest would open far more during the pauses.
  expect(tasks).toBeLessThan(10);
});
