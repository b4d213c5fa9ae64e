import { Emitter, EVERY_RUN, type Listener, type Origin } from '../ports/events.ts';
import { NO_ANSWER, PendingCalls } from '../ports/PendingCalls.ts';
import type { Phone, PortName } from '../ports/phone.ts';
import { WireEndpoint } from '../ports/WireEndpoint.ts';
import type { Message } from '../ports/wire.ts';
import { findToken, isVisit } from './deviceToken.ts';
import { reloadWindow } from './largeScreen.ts';

const RETRY_MS = [100, 300, 1000];
/** A window that is closing still receives events. Only after this delay an event counts as delivered. */
const HEARD_AFTER_MS = 300;
/** They hold messages and unsent text. The app repeats failed calls to them until they succeed. */
const SAVING_PORTS = ['store', 'database'];

/**
 * "visiting": another site opened this page, and the user hasn't confirmed it yet. "refused": the device accepts none of
 * our tokens. "replaced": another page has taken over, and this one stops.
 */
export type ConnectionState = 'connecting' | 'connected' | 'lost' | 'refused' | 'visiting' | 'replaced';

/** The page's end of the one WebSocket to the device. */
export class Connection extends Emitter<{
  change: ConnectionState;
  /** Another page takes over: what the app saves now still reaches the device. */
  leaving: undefined;
}> {
  state: ConnectionState = 'connecting';
  private endpoint = new WireEndpoint(() => {});
  private readonly calls = new PendingCalls();
  private readonly ports = new Map<string, object>();
  private readonly events = new Map<string, Emitter<Record<string, unknown>>>();
  /** Events that somebody in this page listens to, as `[port, event]`. */
  private readonly listened = new Map<string, [port: string, event: string]>();
  private opened: Promise<PortName[]> | undefined;
  private served: string[] = [];
  private version: string | undefined;
  private tries = 0;
  private isReplaced = false;
  /** Unanswered calls to `SAVING_PORTS`, and all since another page has taken over. */
  private readonly saves = new Set<Promise<unknown>>();
  /** A call to one of `SAVING_PORTS` has failed since the connection was lost. */
  private hasUnsavedData = false;

  /** Resolves with the names of the device's ports once it answers. */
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
      addEventListener(
        'beforeunload',
        (leaving) => this.state === 'lost' && this.hasUnsavedData && leaving.preventDefault(),
      );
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
          // Otherwise a promise that resolves to a port would treat the port as a promise.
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

  /** Resolves when the device is connected. */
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

  /** For features that also work without the device: a replaced window must neither speak nor listen. */
  requireActive(): void {
    if (this.state === 'replaced') throw new Error(NO_ANSWER);
  }

  /** Raises an event in place of a device that is gone. */
  raise(port: PortName, event: string, payload: unknown): void {
    this.events.get(port)?.emit(event, payload, { run: EVERY_RUN });
  }

  private async call(port: string, operation: string, args: unknown[]): Promise<unknown> {
    if (this.state !== 'connected') {
      this.hasUnsavedData ||= SAVING_PORTS.includes(port);
      throw new Error(NO_ANSWER);
    }
    let release = () => {};
    const answer = this.calls.add((id) => {
      release = this.endpoint.send({ kind: 'call', id, port, operation, args });
    });
    if (this.isReplaced || SAVING_PORTS.includes(port)) this.saves.add(answer);
    return answer.finally(() => {
      this.saves.delete(answer);
      release();
    });
  }

  private listen(port: string, event: string, listener: Listener<unknown>): () => void {
    const emitter = this.events.get(port) ?? new Emitter<Record<string, unknown>>();
    this.events.set(port, emitter);
    const name = `${port}.${event}`;
    const tell = (kind: 'listen' | 'unlisten') => {
      if (this.state === 'connected') this.endpoint.send({ kind, port, event });
    };
    if (!this.listened.has(name)) {
      this.listened.set(name, [port, event]);
      tell('listen');
    }
    const stop = emitter.on(event, listener);
    return () => {
      stop();
      // From now on the device buffers its events.
      if (!emitter.hasListeners(event) && this.listened.delete(name)) tell('unlisten');
    };
  }

  /** When only the URL's hash changes, browsers don't reload the page. */
  private takeAddress(): void {
    if (this.state === 'replaced') location.reload();
    // Otherwise the next try takes it.
    if (this.state === 'connected') findToken().catch(() => {});
  }

  private async connect(): Promise<void> {
    const token = await findToken().catch(() => null);
    if (token) return this.openSocket(token);
    if (token === null) this.change('lost');
    else this.change(isVisit() ? 'visiting' : 'refused');
    this.tryAgain();
  }

  private tryAgain(): void {
    setTimeout(() => this.connect(), RETRY_MS[Math.min(this.tries++, RETRY_MS.length - 1)]);
  }

  private openSocket(token: string): void {
    const socket = new WebSocket(`${location.origin.replace(/^http/, 'ws')}/phone`, ['veyra', token]);
    socket.binaryType = 'arraybuffer';
    // Messages of an earlier connection must not use this socket: their ids have another meaning here.
    const endpoint = new WireEndpoint((data) => {
      if (socket.readyState === WebSocket.OPEN) socket.send(data);
    });
    socket.onmessage = ({ data }) => {
      const message = endpoint.receive(data);
      if (message?.kind === 'replaced') this.leave().then(() => socket.close());
      else if (message) this.handle(message);
    };
    socket.onclose = () => this.handleClose();
    this.endpoint = endpoint;
  }

  private handleHello({ ports, version }: Extract<Message, { kind: 'hello' }>): void {
    // The device was updated, and chunks that this page hasn't loaded yet no longer exist. Or it went back to a backup.
    if (this.version !== undefined && this.version !== version) {
      // The app can still save its data before the page unloads.
      this.change('connected');
      reloadWindow();
      return;
    }
    this.version = version;
    this.served = ports;
    this.tries = 0;
    this.hasUnsavedData = false;
    for (const [port, event] of this.listened.values()) this.endpoint.send({ kind: 'listen', port, event });
    this.change('connected');
  }

  private handle(message: Message): void {
    switch (message.kind) {
      case 'hello':
        this.handleHello(message);
        break;
      case 'result':
        this.calls.settle({ id: message.id, result: message.value });
        break;
      case 'failure':
        this.calls.settle({ id: message.id, error: message.message });
        break;
      case 'event':
        this.forwardEvent(message);
        break;
    }
  }

  private forwardEvent({ port, event, payload, origin, receipt }: Extract<Message, { kind: 'event' }>): void {
    const emitter = this.events.get(port);
    if (!emitter?.hasListeners(event)) return;
    const { endpoint } = this;
    if (receipt !== undefined) setTimeout(() => endpoint.send({ kind: 'heard', receipt }), HEARD_AFTER_MS);
    emitter.emit(event, payload, origin as Origin);
  }

  /** Resolves when the app has saved its data. One save may follow another. */
  private async leave(): Promise<void> {
    this.isReplaced = true;
    this.emit('leaving', undefined);
    do {
      await Promise.allSettled(this.saves);
      await nextTask();
    } while (this.saves.size);
  }

  private handleClose(): void {
    this.endpoint.close(NO_ANSWER);
    this.change(this.isReplaced ? 'replaced' : 'lost');
    this.calls.failAll(new Error(NO_ANSWER));
    if (!this.isReplaced) this.tryAgain();
  }

  private change(state: ConnectionState): void {
    if (this.state === state) return;
    this.state = state;
    this.emit('change', state);
  }
}

export const connection = new Connection();

/** Browsers slow timers down in hidden windows. Messages aren't delayed. */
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
