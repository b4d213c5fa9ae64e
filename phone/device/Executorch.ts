import type { Executorch } from '../ports/Executorch.ts';
import type { EngineEvents } from '../ports/engineEvents.ts';
import type { Emitter } from '../ports/events.ts';
import type { DeviceContext } from './context.ts';
import { Log } from './LlamaCpp/log.ts';

const FAILURE = 'ExecuTorch models (.pte) need a phone with their own engine. Choose a GGUF model here.';

/** There is no engine for these models outside a phone, so nothing ever runs here. */
export function createExecutorch({ appPaths }: DeviceContext, events: Emitter<EngineEvents>): Executorch {
  return {
    on: (event, listener) => events.on(event, listener),
    async repl_start() {
      new Log([await appPaths.real('/caches/logs/executorch.log')]).write(FAILURE);
      throw new Error(FAILURE);
    },
    async repl_send_msg() {},
  };
}
