import { Emitter, EVERY_RUN, type Listener, type Origin } from '../ports/events.ts';
import type { Phone, PortName } from '../ports/phone.ts';
import type { Message } from '../ports/wire.ts';
import { WireEnd } from '../ports/wireEnd.ts';
import { findToken, isVisit } from './deviceKey.ts';

export const NO_ANSWER = 'The phone did not answer.';
const RETRY_MS = [100, 300, 1000];
/** A window that closes still hears, but nobody sees what it makes of it: then the next one gets the same. */
const HEARD_AFTER_MS = 300;
/** What the app tries again until the phone has it: a message, or what is being typed. */
const KEEPERS = ['store', 'database'];

/**
 * "visiting": another site opened this page, and the user hasn't agreed. "refused": none of our keys fits.
 * "replaced": another page took over, and this one stops.
 */
export type ConnectionState = 'connecting' | 'connected' | 'lost' | 'refused' | 'visiting' | 'replaced';

interface Waiting {
  resolve(value: unknown): void;
  reject(error: Error): void;
  release(): void;
}

/** The page's end of the one WebSocket to the device. */
export class Connection extends Emitter<{
  change: ConnectionState;
  /** Another page takes over: what the app saves now still reaches the device. */
  leaving: undefined;
}> {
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
  private isReplaced = false;
  /** The app holds something that the phone could not take. */
  private isOwed = false;

  /** Done with the first answer of the device; gives the names of the ports it serves. */
  open(): Promise<PortName[]> {
    this.opened ??= new Promise((resolve) => {
      const stop = this.on('change', (state) => {
        if (state !== 'connected') return;
        stop();
        resolve(this.served as PortName[]);
      });
      this.connect();
      addEventListener('hashchange', () => this.takeAddress());
      // The browser then asks whether to leave: what was typed would go with the page.
      addEventListener('beforeunload', (leaving) => this.state === 'lost' && this.isOwed && leaving.preventDefault());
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

  /** For what works without the device, too: a window that was replaced neither speaks nor listens. */
  requireInUse(): void {
    if (this.state === 'replaced') throw new Error(NO_ANSWER);
  }

  /** An event that the device can no longer send. */
  raise(port: PortName, event: string, payload: unknown): void {
    this.events.get(port)?.emit(event, payload, { run: EVERY_RUN });
  }

  private call(port: string, operation: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.state !== 'connected') {
        this.isOwed ||= KEEPERS.includes(port);
        return reject(new Error(NO_ANSWER));
      }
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

  /** A new address in this window differs in its end alone, for which browsers load no page anew. */
  private takeAddress(): void {
    if (this.state === 'replaced') location.reload();
    // Otherwise the next try takes it.
    if (this.state === 'connected') findToken().catch(() => {});
  }

  private async connect(): Promise<void> {
    const token = await findToken().catch(() => null);
    if (token) return this.join(token);
    if (token === null) this.change('lost');
    else this.change(isVisit() ? 'visiting' : 'refused');
    this.tryAgain();
  }

  private tryAgain(): void {
    setTimeout(() => this.connect(), RETRY_MS[Math.min(this.tries++, RETRY_MS.length - 1)]);
  }

  private join(token: string): void {
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/phone`, ['veyra', token]);
    socket.binaryType = 'arraybuffer';
    // What is left of an earlier connection must not speak through this one: its numbers mean other things here.
    const end = new WireEnd((data) => {
      if (socket.readyState === WebSocket.OPEN) socket.send(data);
    });
    socket.onmessage = ({ data }) => {
      const message = end.receive(data);
      if (message?.kind === 'replaced') this.leave().then(() => socket.close());
      else if (message) this.handle(message);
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
    this.isOwed = false;
    for (const [port, event] of this.listened.values()) this.end.send({ kind: 'listen', port, event });
    this.change('connected');
  }

  private handle(message: Message): void {
    switch (message.kind) {
      case 'hello':
        this.greet(message);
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
    const { end } = this;
    if (receipt !== undefined) setTimeout(() => end.send({ kind: 'heard', receipt }), HEARD_AFTER_MS);
    emitter.emit(event, payload, origin as Origin);
  }

  private take(id: number): Waiting | undefined {
    const call = this.waiting.get(id);
    this.waiting.delete(id);
    call?.release();
    return call;
  }

  /** Done once everything that the app saves on leaving is saved. That may take one call after another. */
  private async leave(): Promise<void> {
    this.isReplaced = true;
    const first = this.nextCall;
    this.emit('leaving', undefined);
    do await nextTask();
    while ([...this.waiting.keys()].some((id) => id >= first));
  }

  private lose(): void {
    this.end.close(NO_ANSWER);
    const pending = [...this.waiting.values()];
    this.waiting.clear();
    this.change(this.isReplaced ? 'replaced' : 'lost');
    for (const call of pending) call.reject(new Error(NO_ANSWER));
    if (!this.isReplaced) this.tryAgain();
  }

  private change(state: ConnectionState): void {
    if (this.state === state) return;
    this.state = state;
    this.emit('change', state);
  }
}

export const connection = new Connection();

/** A timer would take a second in a window that nobody looks at. */
function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(null);
  });
}
