import { Emitter, EVERY_RUN, type Listener, type Origin } from '../ports/events.ts';
import type { Phone, PortName } from '../ports/phone.ts';
import type { Message } from '../ports/wire.ts';
import { WireEnd } from '../ports/wireEnd.ts';

export const NO_ANSWER = 'The phone did not answer.';
const RETRY_MS = [100, 300, 1000];
const TOKEN_KEY = 'veyra-token';

/** "replaced": another page took over, and this one stops. */
export type ConnectionState = 'connecting' | 'connected' | 'lost' | 'refused' | 'replaced';

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
  release(): void;
}

/** The page's end of the one WebSocket to the device. */
export class Connection extends Emitter<{ change: ConnectionState }> {
  state: ConnectionState = 'connecting';
  private end = new WireEnd(() => {});
  private readonly waiting = new Map<number, Waiting>();
  private readonly ports = new Map<string, object>();
  private readonly events = new Map<string, Emitter<Record<string, unknown>>>();
  /** Events that somebody in this page listens to, as `[port, event]`. */
  private readonly listened = new Map<string, [port: string, event: string]>();
  private opened: Promise<PortName[]> | undefined;
  private served: string[] = [];
  private build: string | undefined;
  private nextCall = 0;
  private tries = 0;

  /** Done with the first answer of the device; gives the names of the ports it serves. */
  open(): Promise<PortName[]> {
    this.opened ??= new Promise((resolve, reject) => {
      const stop = this.on('change', (state) => {
        if (state === 'lost') return;
        stop();
        if (state === 'connected') resolve(this.served as PortName[]);
        else reject(new Error('This address has no key to the phone. Open the one that the start printed.'));
      });
      this.connect();
    });
    return this.opened;
  }

  /** A port that the device serves, as the app uses it. */
  port<Name extends PortName>(name: Name): Phone[Name] {
    const known = this.ports.get(name);
    if (known) return known as Phone[Name];
    const operations = new Map<string, unknown>();
    const port = new Proxy(
      {},
      {
        get: (_target, key) => {
          // A promise that gives a port must not take the port for a promise.
          if (typeof key !== 'string' || key === 'then') return undefined;
          const operation =
            operations.get(key) ??
            (key === 'on'
              ? (event: string, listener: Listener<unknown>) => this.listen(name, event, listener)
              : (...args: unknown[]) => this.call(name, key, args));
          operations.set(key, operation);
          return operation;
        },
      },
    );
    this.ports.set(name, port);
    return port as Phone[Name];
  }

  /** Done as soon as the device is there. */
  async ready(): Promise<void> {
    while (this.state !== 'connected') {
      await new Promise<void>((resolve) => {
        const stop = this.on('change', () => {
          stop();
          resolve();
        });
      });
    }
  }

  /** An event that the device can no longer send. */
  raise(port: PortName, event: string, payload: unknown): void {
    this.events.get(port)?.emit(event, payload, { run: EVERY_RUN });
  }

  private call(port: string, operation: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.state !== 'connected') return reject(new Error(NO_ANSWER));
      const id = this.nextCall++;
      const release = this.end.send({ kind: 'call', id, port, operation, args });
      this.waiting.set(id, { resolve, reject, release });
    });
  }

  private listen(port: string, event: string, listener: Listener<unknown>): () => void {
    const emitter = this.events.get(port) ?? new Emitter<Record<string, unknown>>();
    this.events.set(port, emitter);
    const name = `${port}.${event}`;
    const tell = (kind: 'listen' | 'unlisten') => {
      if (this.state === 'connected') this.end.send({ kind, port, event });
    };
    if (!this.listened.has(name)) {
      this.listened.set(name, [port, event]);
      tell('listen');
    }
    const stop = emitter.on(event, listener);
    return () => {
      stop();
      // From now on the device keeps what would go unheard.
      if (!emitter.hears(event) && this.listened.delete(name)) tell('unlisten');
    };
  }

  private connect(): void {
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/phone`, ['veyra', token()]);
    socket.binaryType = 'arraybuffer';
    // What is left of an earlier connection must not speak through this one: its numbers mean other things here.
    const end = new WireEnd((data) => {
      if (socket.readyState === WebSocket.OPEN) socket.send(data);
    });
    socket.onmessage = ({ data }) => {
      const message = end.receive(data);
      if (message) this.handle(message);
    };
    socket.onclose = () => this.lose();
    this.end = end;
  }

  private greet({ ports, build }: Extract<Message, { kind: 'hello' }>): void {
    // The device came back with a newer app: parts that this page hasn't loaded yet are gone.
    if (this.build !== undefined && this.build !== build) {
      // What isn't saved yet can still be sent while the page goes.
      this.change('connected');
      location.reload();
      return;
    }
    this.build = build;
    this.served = ports;
    this.tries = 0;
    for (const [port, event] of this.listened.values()) this.end.send({ kind: 'listen', port, event });
    this.change('connected');
  }

  private handle(message: Message): void {
    switch (message.kind) {
      case 'hello':
        this.greet(message);
        break;
      case 'replaced':
        this.change('replaced');
        break;
      case 'result':
        this.take(message.id)?.resolve(message.value);
        break;
      case 'failure':
        this.take(message.id)?.reject(new Error(message.message));
        break;
      case 'event':
        this.pass(message);
        break;
    }
  }

  private pass({ port, event, payload, origin, receipt }: Extract<Message, { kind: 'event' }>): void {
    const emitter = this.events.get(port);
    if (!emitter?.hears(event)) return;
    if (receipt !== undefined) this.end.send({ kind: 'heard', receipt });
    emitter.emit(event, payload, origin as Origin);
  }

  private take(id: number): Waiting | undefined {
    const call = this.waiting.get(id);
    this.waiting.delete(id);
    call?.release();
    return call;
  }

  private async lose(): Promise<void> {
    this.end.close(NO_ANSWER);
    const pending = [...this.waiting.values()];
    this.waiting.clear();
    if (this.state !== 'replaced') this.change('lost');
    for (const call of pending) call.reject(new Error(NO_ANSWER));
    if (this.state === 'replaced') return;
    if (await isRefused()) return this.change('refused');
    setTimeout(() => this.connect(), RETRY_MS[Math.min(this.tries++, RETRY_MS.length - 1)]);
  }

  private change(state: ConnectionState): void {
    if (this.state === state) return;
    this.state = state;
    this.emit('change', state);
  }
}

export const connection = new Connection();

/** The key to the device: it comes once in the address, then lies where no other site can read it. */
export function token(): string {
  const given = location.hash.slice(1);
  if (/^[\w-]{20,}$/.test(given)) {
    localStorage.setItem(TOKEN_KEY, given);
    history.replaceState(history.state, '', location.pathname + location.search);
  }
  return localStorage.getItem(TOKEN_KEY) ?? 'none';
}

/** Tells a wrong key, which no waiting mends, from a device that isn't there. */
async function isRefused(): Promise<boolean> {
  const answer = await fetch('/phone', { headers: { 'x-veyra-token': token() } }).catch(() => undefined);
  return answer?.status === 403;
}
