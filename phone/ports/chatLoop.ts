import type { EngineEvents } from './engineEvents.ts';
import type { Events } from './events.ts';
import type { Path } from './paths.ts';

/**
 * "REGEN": the text replaces the last reply. "REPLACE": it does, and no reply follows. "ASK_MORE": it is added to the last
 * question, which is answered anew.
 */
export type ReplyMode = 'REGEN' | 'REPLACE' | 'ASK_MORE';

/** The operations and events of a running chat. */
export interface ChatLoop extends Events<EngineEvents> {
  /**
   * `mustFit`: fails, and takes nothing, if the context has no room for the whole text. By default a text that is too
   * long loses its beginning.
   */
  repl_send_msg(
    text: string,
    flag: 0 | 1,
    grammar?: string | null,
    mode?: ReplyMode | null,
    image?: Path | null,
    run?: string,
    mustFit?: boolean,
  ): Promise<void>;
}
