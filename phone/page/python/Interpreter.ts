import memory from 'virtual:python-memory';
import engine from 'pyodide/pyodide.asm.wasm?url';
import library from 'pyodide/python_stdlib.zip?url';
import { inTurn } from '../../ports/inTurn.ts';
import { Packages } from './Packages.ts';
import type { Message, Order } from './python.worker.ts';
import program from './python.worker.ts?worker&url';

const FRAME = '/python/frame.html';
const LONGEST_START_MS = 60_000;
const LONGEST_RUN_S = 60;
/** In characters. */
const LONGEST_OUTPUT = 1_000_000;
/** An idle interpreter uses about 180 MB. */
const UNUSED_MS = 5 * 60_000;

const blobOf = async (address: string) => (await fetch(address)).blob();

/** Runs Python scripts one after the other in an isolated frame. The interpreter for the next script is prepared early. */
export class Interpreter {
  private frame: HTMLIFrameElement | undefined;
  private port = new MessageChannel().port1;
  private ready: Promise<void> | undefined;
  private unused: ReturnType<typeof setTimeout> | undefined;
  private readonly packages: Packages;
  /** The version of the packages that the waiting interpreter has unpacked. */
  private unpackedVersion = '';

  constructor(device: ConstructorParameters<typeof Packages>[0]) {
    this.packages = new Packages(device);
  }

  /** Prepares an interpreter for the next script. */
  async prepare(): Promise<void> {
    clearTimeout(this.unused);
    this.unused = setTimeout(() => this.close(), UNUSED_MS);
    this.ready ??= this.open();
    try {
      await this.ready;
    } catch (error) {
      this.close();
      throw error;
    }
  }

  /** Runs a script and returns its output, followed by its error, like a terminal. The signal stops it. */
  run(code: string, signal?: AbortSignal): Promise<string> {
    return inTurn(this, () => this.runNow(code, signal));
  }

  /** Ends everything that runs in the frame. */
  private close(): void {
    clearTimeout(this.unused);
    this.port.close();
    this.frame?.remove();
    this.frame = this.ready = undefined;
  }

  private async open(): Promise<void> {
    const { port1, port2 } = new MessageChannel();
    const frame = document.createElement('iframe');
    frame.sandbox.add('allow-scripts');
    frame.hidden = true;
    frame.src = FRAME;
    this.frame = frame;
    this.port = port1;
    const opened = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
    document.body.append(frame);
    const blobs = await Promise.all([program, engine, library, memory].map(blobOf));
    await opened;
    const files = { engine: blobs[1], library: blobs[2], memory: blobs[3] };
    frame.contentWindow?.postMessage({ program: blobs[0], files, longestOutput: LONGEST_OUTPUT }, '*', [port2]);
    await this.begin();
  }

  /** Waits for the interpreter and sends it the packages before the next script. */
  private async begin(): Promise<void> {
    this.unpackedVersion = '';
    await Promise.all([this.waitUntilReady(), this.packages.refresh()]);
    this.sendPackages();
  }

  private sendPackages(): void {
    const { version, zip } = this.packages;
    if (version === this.unpackedVersion) return;
    this.unpackedVersion = version;
    this.send({ packages: zip });
  }

  private send(order: Order): void {
    this.port.postMessage(order);
  }

  private waitUntilReady(): Promise<void> {
    return new Promise((resolve, reject) => {
      const fail = (reason: string) => reject(new Error(`The Python interpreter could not start: ${reason}`));
      this.port.onmessage = ({ data }: MessageEvent<Message>) => (data.kind === 'ready' ? resolve() : fail(data.text));
      setTimeout(fail, LONGEST_START_MS, 'it took too long.');
    });
  }

  private async runNow(code: string, signal?: AbortSignal): Promise<string> {
    await this.prepare();
    await this.packages.refresh();
    this.sendPackages();
    clearTimeout(this.unused);
    let text = '';
    const error = await new Promise<string>((resolve) => {
      const finish = (reason: string) => {
        clearTimeout(clock);
        signal?.removeEventListener('abort', stop);
        resolve(reason);
      };
      const breakOff = (reason: string) => {
        this.close();
        finish(`The script was ended: ${reason}.`);
      };
      const stop = () => breakOff('you have stopped it');
      const clock = setTimeout(breakOff, LONGEST_RUN_S * 1000, `it took longer than ${LONGEST_RUN_S} seconds`);
      signal?.addEventListener('abort', stop);
      this.port.onmessage = ({ data }: MessageEvent<Message>) => {
        if (data.kind !== 'ended') text += data.text;
        if (data.kind === 'printed') return;
        this.ready = this.begin();
        const excess = `The script was ended: it printed more than ${LONGEST_OUTPUT / 1000} KB.`;
        finish(data.kind === 'ended' ? data.text : excess);
      };
      if (signal?.aborted) stop();
      else this.send({ code });
    });
    this.prepare().catch(() => {});
    if (error) throw new Error(text && !text.endsWith('\n') ? `${text}\n${error}` : text + error);
    return text;
  }
}
