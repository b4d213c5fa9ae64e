import { inTurn } from '../../ports/inTurn.ts';
import { REFUSED } from '../../ports/player.ts';
import type { PcmSound } from '../../ports/Sherpa.ts';
import type { Part, Report } from './speaker.worklet.ts';
import processor from './speaker.worklet.ts?worker&url';

/** A browser that blocks sound gives no error. Without a start after this time, sound counts as blocked. */
const REFUSED_AFTER_MS = 500;
/** An open output uses a tenth of a CPU core. Closing it at once would cut off the last 50 ms. */
const IDLE_AFTER_MS = 1000;

interface Output {
  context: AudioContext;
  node: AudioWorkletNode;
}

interface Utterance {
  /** Texts in the same queue are played one after the other; different queues play at the same time. */
  queue: string;
  signal: AbortSignal;
  onReport(event: 'start' | 'ending'): void;
}

interface Playing extends Utterance {
  end(error?: Error): void;
}

/** Plays speech while it is still being generated. */
export class Speaker {
  /** One output for each sample rate: the browser resamples them without gaps. */
  private readonly outputs = new Map<number, Promise<Output>>();
  private readonly playing = new Map<number, Playing>();
  private lastId = 0;

  /** Opens the output before the first text, because this blocks the page for a quarter of a second. */
  prepare(rate: number): void {
    // If it fails, the first text tries again.
    this.outputAt(rate).catch(() => {});
  }

  /** Resolves when the sound has ended or was stopped. Rejects if the browser can't play it. */
  async play(sound: Promise<PcmSound>, utterance: Utterance): Promise<void> {
    const { queue, signal } = utterance;
    if (signal.aborted) return;
    const id = ++this.lastId;
    const ended = new Promise<Error | undefined>((end) => this.playing.set(id, { ...utterance, end }));
    const earlierHandedOver = inTurn(`speaker ${queue}`, () => {});
    const handedOver = this.handOver(id, sound, utterance, earlierHandedOver);
    inTurn(`speaker ${queue}`, () => handedOver).catch(() => {});
    const error = await ended;
    if (error) throw error;
    if (!signal.aborted) await handedOver;
  }

  private async handOver(
    id: number,
    sound: Promise<PcmSound>,
    { queue, signal }: Utterance,
    earlierHandedOver: Promise<void>,
  ): Promise<void> {
    // Before the sound starts, an abort ends the run immediately.
    const endNow = () => this.end(id);
    signal.addEventListener('abort', endNow);
    const opened = await this.openFor(sound, earlierHandedOver).catch((error) => this.end(id, error));
    signal.removeEventListener('abort', endNow);
    if (!opened || signal.aborted) return;
    const { context, node, pieces } = opened;
    signal.addEventListener('abort', () => node.port.postMessage({ stop: id }), { once: true });
    const send = (samples?: Int16Array) => {
      const part: Part = { queue, utterance: id, samples, latency: context.outputLatency };
      if (this.playing.has(id)) node.port.postMessage(part);
    };
    try {
      for await (const samples of until(signal, pieces)) send(samples);
    } finally {
      // Plays what was generated before an error.
      send();
    }
  }

  private async openFor(sound: Promise<PcmSound>, earlierHandedOver: Promise<void>) {
    const { rate, pieces } = await sound;
    await earlierHandedOver;
    const output = await this.outputAt(rate);
    await start(output.context);
    return { ...output, pieces };
  }

  private outputAt(rate: number): Promise<Output> {
    const known = this.outputs.get(rate);
    if (known) return known;
    const opening = openOutput(rate, ({ utterance, event }) => {
      if (event === 'end') this.end(utterance);
      else this.playing.get(utterance)?.onReport(event);
    });
    this.outputs.set(rate, opening);
    opening.then(
      ({ context }) => context.addEventListener('error', () => this.lose(rate)),
      () => this.outputs.delete(rate),
    );
    return opening;
  }

  private lose(rate: number): void {
    this.outputs.delete(rate);
    for (const id of this.playing.keys()) this.end(id, new Error('The loudspeaker is gone.'));
  }

  private end(id: number, error?: Error): void {
    this.playing.get(id)?.end(error);
    this.playing.delete(id);
    setTimeout(async () => {
      for (const output of this.outputs.values()) if (!this.playing.size) (await output).context.suspend();
    }, IDLE_AFTER_MS);
  }
}

async function openOutput(rate: number, onReport: (report: Report) => void): Promise<Output> {
  const context = new AudioContext({ sampleRate: rate });
  await context.audioWorklet.addModule(processor);
  const node = new AudioWorkletNode(context, 'speaker', { numberOfInputs: 0 });
  node.port.onmessage = ({ data }: MessageEvent<Report>) => onReport(data);
  node.connect(context.destination);
  context.suspend();
  return { context, node };
}

async function start(context: AudioContext): Promise<void> {
  const started = context.resume();
  if (navigator.userActivation.hasBeenActive) return started;
  await Promise.race([started, new Promise((resolve) => setTimeout(resolve, REFUSED_AFTER_MS))]);
  if (context.state !== 'running') throw new Error(REFUSED);
}

/** Passes on the pieces until the signal aborts. Doesn't wait for the current piece then. */
async function* until<Piece>(signal: AbortSignal, pieces: AsyncIterable<Piece>): AsyncGenerator<Piece> {
  const iterator = pieces[Symbol.asyncIterator]();
  const stopped = new Promise<undefined>((resolve) => {
    signal.addEventListener('abort', () => resolve(undefined), { once: true });
  });
  while (!signal.aborted) {
    const next = await Promise.race([iterator.next(), stopped]);
    if (!next || next.done || signal.aborted) return;
    yield next.value;
  }
}
