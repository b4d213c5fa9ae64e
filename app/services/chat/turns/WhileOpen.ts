import { phone } from '../../../../phone/ports/phone.ts';
import { addOpenWork } from '../../backup/openWork.ts';
import type { ChatCore } from './ChatCore.ts';
import { watchPerformance } from './watchPerformance.ts';

/** What a chat holds as long as it is open. */
export class WhileOpen {
  private readonly endings: (() => void)[] = [];
  private readonly awakeHolder = `chat-${crypto.randomUUID()}`;

  constructor(private readonly core: ChatCore) {}

  /** The phone stays awake, and the chat knows whether it is seen. `close` is for when its data goes. */
  begin(close: () => Promise<void>, save?: () => Promise<void>): void {
    const { core } = this;
    phone.awake.hold(this.awakeHolder).catch(console.warn);
    this.add(() => phone.awake.release(this.awakeHolder).catch(console.warn));
    this.add(addOpenWork(close));
    this.add(
      phone.appState.on('change', (state) => {
        core.isInForeground = state === 'active';
        // The page may be gone without another word.
        if (!core.isInForeground) save?.().catch(console.error);
      }),
    );
    watchPerformance(core).then((stop) => this.add(stop), console.warn);
  }

  /** Called when the chat closes, or at once when it has. */
  add(end: () => void): void {
    if (this.core.isClosed) end();
    else this.endings.push(end);
  }

  end(): void {
    for (const end of this.endings.splice(0)) end();
  }
}
