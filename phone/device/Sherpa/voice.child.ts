import sherpa from 'sherpa-onnx-node';
import { AsyncQueue } from '../../ports/AsyncQueue.ts';
import { inTurn } from '../../ports/inTurn.ts';
import { serveProcess } from '../shared/serveProcess.ts';
import { toInt16 } from './samples.ts';

let voice: Awaited<ReturnType<typeof sherpa.OfflineTts.createAsync>> | undefined;
const texts = new Map<number, { sound: AsyncIterator<Int16Array>; isStopped: boolean }>();

const operations = {
  /** Returns the sample rate. */
  async load(folder: string, model: object): Promise<number> {
    process.chdir(folder);
    // One sentence at a time, so that a sentence can be played while the next one is generated.
    voice = await sherpa.OfflineTts.createAsync({ model, maxNumSentences: 1 });
    return voice.sampleRate;
  },

  /** Returns immediately. */
  speak(id: number, text: string, sid: number, speed: number): void {
    const sound = new AsyncQueue<Int16Array>();
    const made = { sound: sound[Symbol.asyncIterator](), isStopped: false };
    texts.set(id, made);
    const onProgress = ({ samples }: { samples: Float32Array }) => {
      if (!made.isStopped) sound.push(toInt16(samples));
      return !made.isStopped;
    };
    // One text at a time, because two would slow each other down.
    inTurn(texts, () => (made.isStopped ? undefined : voice?.generateAsync({ text, sid, speed, onProgress }))).then(
      () => sound.finish(),
      (error: Error) => sound.finish(error.message),
    );
  },

  /** Returns the next part of the speech. Undefined after the last part. */
  async next(id: number): Promise<Int16Array | undefined> {
    const text = texts.get(id);
    if (!text) throw new Error('The voice has stopped unexpectedly.');
    const { value, done } = await text.sound.next();
    if (done) texts.delete(id);
    return value;
  },

  stop(id: number): void {
    const text = texts.get(id);
    if (text) text.isStopped = true;
    texts.delete(id);
  },
};

export type VoiceProcess = typeof operations;

serveProcess(operations);
