import { Emitter, type Listener } from '../../ports/events.ts';

/** For ports that buffer events without listeners: `onListener` is called after each new listener, to send them. */
export class BufferedEmitter<Payloads> extends Emitter<Payloads> {
  constructor(private readonly onListener: (event: keyof Payloads & string) => void = () => {}) {
    super();
  }

  override on<Name extends keyof Payloads & string>(event: Name, listener: Listener<Payloads[Name]>): () => void {
    const stop = super.on(event, listener);
    queueMicrotask(() => this.hasListeners(event) && this.onListener(event));
    return stop;
  }
}

/** A port whose events must not get lost. It takes back events that a closed page hasn't confirmed. */
export interface RedeliversEvents {
  redeliver(event: string, payload: unknown): void;
}
