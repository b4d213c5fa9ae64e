import { loadPyodide } from 'pyodide';
// @ts-expect-error It comes without types.
import createPyodideModule from 'pyodide/pyodide.asm.mjs';
import { info } from 'pyodide/pyodide-lock.json';
import { RUNNER } from './runner.ts';

// Runs one script. The frame around this worker is isolated, so that the script can only send messages.

export interface Files {
  engine: WebAssembly.Module;
  library: Blob;
  /** A snapshot of the interpreter's memory after its start. */
  memory: Blob;
}

/** The installed packages as a zip, again whenever they have changed, then the script. */
export type Order = { packages: Uint8Array | null } | { code: string };

/** `text` is the output, or the error that ended the script. The frame itself sends "tooMuch". */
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
  // The interpreter loads its files with `fetch`.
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
  // Runs some code in advance, because the engine compiles functions when they are first used.
  run('1/0');
  say('ready');

  let order = await next<Order>();
  while ('packages' in order) {
    python.runPython('import shutil; shutil.rmtree("/site-packages", True)', { globals: python.toPy({}) });
    if (order.packages) python.unpackArchive(order.packages, 'zip', { extractDir: '/site-packages' });
    order = await next<Order>();
  }
  const error = run(order.code);
  output.send();
  say('ended', error);
}

/**
 * Collects a script's output. The first lines are sent individually, so that they arrive even if the script is stopped
 * right after. Later lines are sent together, which is faster.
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

  /** The interpreter reads this regularly to check for signals. It is used to send the output. */
  get 0(): number {
    if (performance.now() - this.sentAt > Output.LONGEST_WAIT_MS) this.send();
    return 0;
  }
  set 0(_) {}
}

/** Sets a limit, so that a script that needs too much memory gets a MemoryError. */
function limitMemory(): void {
  const { grow } = WebAssembly.Memory.prototype;
  WebAssembly.Memory.prototype.grow = function (pages) {
    if (this.buffer.byteLength + pages * 65_536 > LARGEST_MEMORY) throw new RangeError('No more memory.');
    return grow.call(this, pages);
  };
}

start().catch((error) => say('failed', String(error)));
