import type { EngineEvents } from './engineEvents.ts';
import type { Events } from './events.ts';
import type { Path } from './paths.ts';

/** The operations and events of a running chat. */
export interface ChatLoop extends Events<EngineEvents> {
  repl_send_msg(
    text: string,
    flag: 0 | 1,
    grammar?: string | null,
    mode?: 'REGEN' | null,
    image?: Path | null,
    run?: string,
  ): Promise<void>;
}
