import type { EngineEvents } from '../ports/engineEvents.ts';
import type { Emitter } from '../ports/events.ts';
import type { LiteRtLm } from '../ports/LiteRtLm.ts';

/** There is no engine for these models outside a phone, so nothing ever runs here. */
export function createLiteRtLm(events: Emitter<EngineEvents>): LiteRtLm {
  return {
    on: (event, listener) => events.on(event, listener),
    async repl_start() {
      throw new Error('LiteRT-LM models (.litertlm) need a phone with their own engine. Choose a GGUF model here.');
    },
    async repl_send_msg() {},
  };
}
