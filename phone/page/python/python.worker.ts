import { loadPyodide } from 'pyodide';
// @ts-expect-error It comes without types.
import createPyodideModule from 'pyodide/pyodide.asm.mjs';
import { info } from 'pyodide/pyodide-lock.json';
import { RUNNER } from './runner.ts';

// Runs one script. Whatever the script gets hold of here, the frame around this worker lets nothing out but messages.

export interface Files {
  engine: WebAssembly.Module;
  library: Blob;
  /** The interpreter's memory after its start. */
  memory: Blob;
}

/** The script, and maybe before it a zip of the installed packages. */
export type Order = { packages: Uint8Array } | { code: string };

/** `text`: what was printed, or the error that the script ended with, if any. The frame says "tooMuch". */
export interface Message {
  kind: 'ready' | 'printed' | 'ended' | 'failed' | 'tooMuch';
  text: string;
}

const LARGEST_MEMORY = 1_000_000_000;

const next = <T>() =>
  new Promise<T>((resolve) => addEventListener('message', ({ data }) => resolve(data), { once: true }));
const say = (kind: Message['kind'], text = '') => postMessage({ kind, text } satisfies Message);

async function start(): Promise<void> {
  const { engine, library, memory } = await next<Files>();
  limitMemory();
  // The interpreter asks for its files by address.
  globalThis.fetch = async () => new Response(library);
  WebAssembly.instantiateStreaming = async (_, imports) => ({
    module: engine,
    instance: await WebAssembly.instantiate(engine, imports),
  });
  const python = await loadPyodide({
    createPyodideModule,
    indexURL: 'http://none/',
    lockFileContents: { info, packages: {} } as never,
    jsglobals: Object.create(null),
    env: { HOME: '/home/pyodide', _: 'python' },
    stdin: () => null,
    _loadSnapshot: memory.arrayBuffer(),
  });
  const output = new Output();
  python.setStdout(output);
  python.setStderr(output);
  python.setInterruptBuffer(output as never);
  const run = python.runPython(RUNNER, { globals: python.toPy({}) }) as (code: string) => string | undefined;
  // The engine compiles what is used for the first time: here nobody waits for it.
  run('1/0');
  say('ready');

  let order = await next<Order>();
  if ('packages' in order) {
    python.unpackArchive(order.packages, 'zip', { extractDir: '/site-packages' });
    order = await next<Order>();
  }
  const error = 'code' in order ? run(order.code) : undefined;
  output.send();
  say('ended', error);
}

/**
 * What a script prints. The first lines are sent one by one: they are there even if the script is ended the next moment.
 * Many lines go together, because a message takes longer than a line.
 */
class Output {
  private static readonly SENT_ALONE = 500;
  private static readonly LONGEST_PIECE = 65_536;
  private static readonly LONGEST_WAIT_MS = 50;

  private readonly decoder = new TextDecoder();
  private text = '';
  private printed = 0;
  private sentAt = 0;

  write(bytes: Uint8Array): number {
    const piece = bytes.subarray(0, Output.LONGEST_PIECE);
    this.text += this.decoder.decode(piece, { stream: true });
    this.printed++;
    if (this.printed <= Output.SENT_ALONE || this.text.length >= Output.LONGEST_PIECE) this.send();
    return piece.length;
  }

  send(): void {
    if (this.text) say('printed', this.text);
    this.text = '';
    this.sentAt = performance.now();
  }

  /** The interpreter looks for signals here between a script's steps. There are none, but it is the time to send. */
  get 0(): number {
    if (performance.now() - this.sentAt > Output.LONGEST_WAIT_MS) this.send();
    return 0;
  }
  set 0(_) {}
}

/** The script then meets a MemoryError. */
function limitMemory(): void {
  const { grow } = WebAssembly.Memory.prototype;
  WebAssembly.Memory.prototype.grow = function (pages) {
    if (this.buffer.byteLength + pages * 65_536 > LARGEST_MEMORY) throw new RangeError('No more memory.');
    return grow.call(this, pages);
  };
}

start().catch((error) => say('failed', String(error)));
