import childProcess from 'node:child_process';
import dgram from 'node:dgram';
import dns from 'node:dns';
import { constants, readFileSync, writeSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import net from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { loadPyodide } from 'pyodide';
import { RUNNER } from './runner.ts';

// Runs one script and ends. The process has no rights but to read the interpreter and its packages (see `startSealed`);
// here it also loses what those rights don't cover: the network, and other processes.

export interface ScriptOrder {
  code: string;
  /** The real folder of installed packages, if there is one. */
  packages: string | null;
}

export interface ScriptAnswer {
  /** None when the script has come to its end. */
  error: string | null;
}

type Members = Record<string, unknown>;

/** What the interpreter and Node itself still call. */
const KEPT =
  /^(emit|on|once|off|listenerCount|nextTick|emitWarning|cwd|umask|get.?[ug]id|hrtime|memoryUsage|_send|reallyExit)$/;

const order = new Promise<ScriptOrder>((resolve) => process.once('message', (message) => resolve(message as never)));
const answer = process.send?.bind(process);
const end = process.exit.bind(process);

closeNetwork();
// The interpreter asks for these numbers, and the real function is closed to a process without rights.
Object.assign(process, { binding: () => ({ fs: constants }) });
// A refusal would be its end. This is a shell's answer to an unknown command.
Object.assign(childProcess, { spawnSync: () => ({ status: 127 }) });
// Scripts see how the program was called.
const [library = '', memory] = process.argv.splice(1);
const { loadPyodide: load } = (await import(/* @vite-ignore */ library)) as { loadPyodide: typeof loadPyodide };
const python = await load({
  jsglobals: Object.create(null),
  env: { HOME: '/home/pyodide', _: 'python' },
  stdin: () => null,
  _loadSnapshot: memory ? readFileSync(memory) : undefined,
});
// Before the script goes on: what it printed is there even if it is ended the next moment.
const print = { write: (bytes: Uint8Array) => writeSync(1, bytes) };
python.setStdout(print);
python.setStderr(print);
const run = python.runPython(RUNNER, { globals: python.toPy({}) }) as (code: string) => string | undefined;
// The engine compiles what is used for the first time: here nobody waits for it.
run('1/0');
closeProcess();
answer?.('ready');

const { code, packages } = await order;
if (packages) python.mountNodeFS('/site-packages', packages);
const error = run(code) ?? null;
answer?.({ error } satisfies ScriptAnswer, undefined, undefined, () => end(0));
await wait(60_000);

function closeNetwork(): void {
  const refuse = () => {
    throw new Error('There is no network here.');
  };
  // Every kind of connection goes through these.
  Object.assign(net.Socket.prototype, { connect: refuse });
  Object.assign(net.Server.prototype, { listen: refuse });
  Object.assign(dgram.Socket.prototype, { bind: refuse, connect: refuse, send: refuse });
  for (const names of [dns, dns.promises] as unknown as Members[]) {
    for (const name of Object.keys(names)) if (typeof names[name] === 'function') names[name] = refuse;
  }
  syncBuiltinESMExports();
}

function closeProcess(): void {
  const members = process as unknown as Members;
  for (const name of Object.getOwnPropertyNames(process)) {
    if (typeof members[name] === 'function' && !KEPT.test(name)) members[name] = undefined;
  }
}
