import { backendFor } from './backend.ts';
import { ChatLoop } from './ChatLoop.ts';
import { inferText } from './inferText.ts';
import { expectMemoryFrom } from './models.ts';
import type { Command, FromEngine, Report, ToEngine } from './protocol.ts';
import { expectState } from './stateFile.ts';

/** What running calls do when they are told something. */
const running = new Map<number, (command: Command) => void>();

/** Nobody hears it once the device is gone. */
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
      running.set(id, () => stopping.abort());
      return inferText(message.input, stopping.signal, (piece) => report('INFER_MSG', piece));
    }
    case 'chat': {
      const loop = new ChatLoop(message.input, report, (pid, runs) => send({ process: pid, runs }));
      const done = loop.run();
      running.set(id, (command) => {
        loop.tell(command);
        if (command.kind !== 'close') return;
        expectMemoryFrom(done);
        expectState(message.input.sessionFile, done);
      });
      await done;
      return undefined;
    }
  }
}

process.on('message', async (message: ToEngine) => {
  const { id } = message;
  if ('command' in message) {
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

// The compute library first tries itself out in a process that gets our flags, and has no use for them.
process.execArgv = [];

// Without the device there is nobody to work for.
process.on('disconnect', () => process.exit());
