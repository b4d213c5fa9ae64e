/** The next samples of a queue. Without samples it marks the end of the utterance. */
export interface Part {
  queue: string;
  utterance: number;
  samples?: Int16Array;
  /** Seconds until the user hears the sound. */
  latency: number;
}

/** "ending": its queue is almost empty. */
export interface Report {
  utterance: number;
  event: 'start' | 'ending' | 'end';
}

/** Enough time to generate the next sentence, also for slow voices. */
const ENDING_SECONDS = 2;
/** In seconds. An abrupt end would cause a click. */
const FADE_SECONDS = 0.005;

/** Plays part after part without a gap. */
class PlaybackQueue {
  private parts: Part[] = [];
  /** Samples of the first part that have been played. */
  private played = 0;
  private sounding: number | undefined;
  private lastEnding: number | undefined;

  constructor(private readonly report: (part: Part, event: Report['event']) => void) {}

  get isOver(): boolean {
    return this.parts.length === 0 && this.sounding === undefined;
  }

  add(part: Part): void {
    this.parts.push(part);
  }

  addTo(output: Float32Array): void {
    let filled = 0;
    while (filled < output.length) {
      const part = this.parts[0];
      if (!part) break;
      if (part.samples && this.sounding !== part.utterance) {
        this.sounding = part.utterance;
        this.report(part, 'start');
      }
      const samples = part.samples?.subarray(this.played, this.played + output.length - filled) ?? [];
      for (const sample of samples) {
        output[filled] = (output[filled] ?? 0) + sample / 0x8000;
        filled++;
      }
      this.played += samples.length;
      if (this.played < (part.samples?.length ?? 0)) continue;
      if (!part.samples) {
        this.sounding = undefined;
        this.report(part, 'end');
      }
      this.parts.shift();
      this.played = 0;
    }
    this.tellEnding();
  }

  /** Fades out over a few milliseconds. The end mark stays, because the end is still reported. */
  stop(utterance: number): void {
    const [first] = this.parts;
    const length = Math.round(FADE_SECONDS * sampleRate);
    const rest = this.sounding === utterance && first?.samples?.slice(this.played, this.played + length);
    this.parts = this.parts.filter((part) => part.utterance !== utterance || !part.samples);
    if (!first || !rest) return;
    this.parts.unshift({ ...first, samples: rest.map((sample, at) => sample * (1 - at / length)) });
    this.played = 0;
  }

  private tellEnding(): void {
    const last = this.parts.at(-1);
    if (!last || last.samples || this.lastEnding === last.utterance) return;
    const left = this.parts.reduce((sum, { samples }) => sum + (samples?.length ?? 0), -this.played);
    if (left > ENDING_SECONDS * sampleRate) return;
    this.lastEnding = last.utterance;
    this.report(last, 'ending');
  }
}

/** Mixes all queues. Reports when the user really hears an utterance start and end. */
class SpeakerProcessor extends AudioWorkletProcessor {
  private readonly queues = new Map<string, PlaybackQueue>();
  private readonly reports: (Report & { frame: number })[] = [];

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<Part | { stop: number }>) => {
      if ('stop' in data) for (const queue of this.queues.values()) queue.stop(data.stop);
      else this.queueOf(data.queue).add(data);
    };
  }

  override process(_inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    const output = outputs[0]?.[0];
    for (const [name, queue] of this.queues) {
      if (output) queue.addTo(output);
      if (queue.isOver) this.queues.delete(name);
    }
    while (this.reports[0] && this.reports[0].frame <= currentFrame) this.port.postMessage(this.reports.shift());
    return true;
  }

  private queueOf(name: string): PlaybackQueue {
    const queue =
      this.queues.get(name) ??
      new PlaybackQueue(({ utterance, latency }, event) => {
        this.reports.push({ utterance, event, frame: currentFrame + latency * sampleRate });
      });
    this.queues.set(name, queue);
    return queue;
  }
}

registerProcessor('speaker', SpeakerProcessor);
