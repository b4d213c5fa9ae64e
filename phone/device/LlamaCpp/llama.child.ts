/*
 * Serves calls from the parent process, several at a time, because each message is awaited on its
 * own. A call may send reports, and ends with one result or error under its id. Commands reach a
 * running call through the shared map and get no answer themselves.
 */
import { endWithDevice } from '../shared/serveProcess.ts';
import { backendFor } from './backend.ts';
import { ChatLoop } from './ChatLoop.ts';
import { inferText } from './inferText.ts';
import { delayLoadsUntil } from './models.ts';
import type { Command, FromEngine, Report, ToEngine } from './protocol.ts';
import { delayReadsUntil } from './stateFile.ts';

/** Handlers for commands to running calls. */
const running = new Map<number, (command: Command) => void>();

/** Ignores errors: the device may be gone. */
const send = (message: FromEngine) => process.send?.(message, undefined, undefined, () => {});

async function answer(message: Extract<ToEngine, { call: unknown }>): Promise<string | undefined> {
  const { id } = message;
  const report = (...report: Report) => send({ id, report });
  switch (message.call) {
    case 'prepare':
      await backendFor(message.input);
      return undefined;
    case 'infer': {
      const stopping = new AbortController();
      // Any command stops the text, whatever its kind. It also works while the model is still
      // loading.
      running.set(id, () => stopping.abort());
      return inferText(message.input, stopping.signal, (piece) => report('INFER_MSG', piece));
    }
    case 'chat': {
      const loop = new ChatLoop(message.input, report, (pid, runs) => send({ process: pid, runs }));
      const done = loop.run();
      // Nothing is awaited between the start and this line, so no command can arrive too early.
      // Closing makes later loads wait until this chat has ended, and likewise later reads of its
      // session file.
      running.set(id, (command) => {
        loop.tell(command);
        if (command.kind !== 'close') return;
        delayLoadsUntil(done);
        delayReadsUntil(message.input.sessionFile, done);
      });
      await done;
      return undefined;
    }
  }
}

process.on('message', async (message: ToEngine) => {
  const { id } = message;
  if ('command' in message) {
    // Commands for a call that has already ended are dropped.
    running.get(id)?.(message.command);
    return;
  }
  try {
    send({ id, result: await answer(message) });
  } catch (error) {
    send({ id, error: error instanceof Error ? error.message : String(error) });
  } finally {
    running.delete(id);
  }
});

// The engine starts a test process with these flags, which doesn't support them.
process.execArgv = [];

endWithDevice();
