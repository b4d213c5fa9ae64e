import type { CDPSession, Page } from 'playwright-core';
import type { Phone } from '../../phone/ports/phone.ts';

declare global {
  var veyraPhone: Phone;
  /** Sound that was played, with its time and loudness. */
  var played: { at: number; samples: Float32Array }[];
}

const RECORDER = `registerProcessor('recorder', class extends AudioWorkletProcessor {
  process(inputs) {
    const samples = inputs[0][0];
    if (samples) this.port.postMessage({ frame: currentFrame, samples: samples.slice() });
    return true;
  }
})`;

/** Records all sounds of a page. */
function record(recorder: string): void {
  globalThis.played = [];
  const connect = AudioNode.prototype.connect as (target: AudioNode) => AudioNode;
  Object.assign(AudioNode.prototype, {
    connect(this: AudioNode, target: AudioNode) {
      if (target instanceof AudioDestinationNode) listen(this, target.context as AudioContext);
      return connect.call(this, target);
    },
  });
  const listen = async (source: AudioNode, context: AudioContext) => {
    await context.audioWorklet.addModule(URL.createObjectURL(new Blob([recorder], { type: 'text/javascript' })));
    const node = new AudioWorkletNode(context, 'recorder', { numberOfOutputs: 0 });
    node.port.onmessage = ({ data: { frame, samples } }) => {
      const { contextTime = 0, performanceTime = 0 } = context.getOutputTimestamp();
      const at = performance.timeOrigin + performanceTime + (frame / context.sampleRate - contextTime) * 1000;
      played.push({ at, samples });
    };
    connect.call(source, node);
  };
}

/** Records the sound of a page. Unlike calls through Playwright, these calls don't count as user actions. */
export class Loudspeaker {
  private constructor(private readonly session: CDPSession) {}

  static async of(page: Page): Promise<Loudspeaker> {
    const session = await page.context().newCDPSession(page);
    const loudspeaker = new Loudspeaker(session);
    // The page forbids foreign code, so the recorder must be allowed.
    await session.send('Page.enable');
    await session.send('Page.setBypassCSP', { enabled: true });
    await session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: `(${record})(${JSON.stringify(RECORDER)})`,
    });
    await session.send('Page.reload');
    while (!(await loudspeaker.run(() => 'played' in globalThis && 'veyraPhone' in globalThis).catch(() => false)))
      await pause(20);
    return loudspeaker;
  }

  /** Runs a function in the page. It can use only its arguments. */
  async run<Result, Args extends unknown[]>(body: (...args: Args) => Result, ...args: Args): Promise<Awaited<Result>> {
    const expression = `(${body})(...${JSON.stringify(args)})`;
    const options = { expression, awaitPromise: true, returnByValue: true };
    const { result, exceptionDetails } = await this.session.send('Runtime.evaluate', options);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description);
    return result.value;
  }

  /** The sound since the last call, with the time of each block of 128 samples. */
  async recording(): Promise<{ samples: Int16Array; times: number[] }> {
    await pause(100);
    const parts = await this.run(() =>
      played.splice(0).map(({ at, samples }) => ({ at, samples: [...samples].map((one) => Math.round(one * 0x8000)) })),
    );
    return { samples: Int16Array.from(parts.flatMap(({ samples }) => samples)), times: parts.map(({ at }) => at) };
  }
}

const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
