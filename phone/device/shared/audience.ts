import { Emitter, type Listener } from '../../ports/events.ts';

/** Events whose port holds back what would go unheard: `arrived` is told of each new listener, once it can hear. */
export class Audience<Payloads> extends Emitter<Payloads> {
  constructor(private readonly arrived: (event: keyof Payloads & string) => void = () => {}) {
    super();
  }

  override on<Name extends keyof Payloads & string>(event: Name, listener: Listener<Payloads[Name]>): () => void {
    const stop = super.on(event, listener);
    queueMicrotask(() => this.hears(event) && this.arrived(event));
    return stop;
  }
}

/** A port whose events must reach the app. It gets back what went to a page that closed before it heard. */
export interface Lossless {
  takeBack(event: string, payload: unknown): void;
}
