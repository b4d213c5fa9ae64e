/*
 * Records the microphone as 16-bit samples at 16 kHz and hands them over as an async queue. The
 * sound runs through an audio worklet, whose messages fill the queue. A null message, a track that
 * ends or an error while opening leads to `finish`, which ends the queue and releases the tracks
 * and the context.
 */
import { t } from '../../../design/translation.ts';
import { AsyncQueue } from '../../ports/AsyncQueue.ts';
import type { PcmSound } from '../../ports/Sherpa.ts';
import processor from './microphone.worklet.ts?worker&url';

const RATE = 16000;

export interface Microphone extends PcmSound {
  /** Words that were spoken before are still delivered. */
  close(): void;
}

/** Resolves when the microphone delivers sound. */
export async function openMicrophone(): Promise<Microphone> {
  const stream = await openStream();
  const context = new AudioContext({ sampleRate: RATE });
  const pieces = new AsyncQueue<Int16Array>();
  // Several paths lead here, so it may run again on a closed context, whose `close` would reject.
  const finish = () => {
    pieces.finish();
    for (const track of stream.getTracks()) track.stop();
    if (context.state !== 'closed') context.close();
  };
  try {
    await context.audioWorklet.addModule(processor);
    const node = new AudioWorkletNode(context, 'microphone', { numberOfOutputs: 0 });
    const hears = new Promise<void>((resolve) => {
      node.port.onmessage = ({ data }: MessageEvent<Int16Array | null>) => {
        if (data) pieces.push(data);
        else finish();
        resolve();
      };
    });
    // The microphone was disconnected.
    for (const track of stream.getTracks()) track.addEventListener('ended', finish);
    context.createMediaStreamSource(stream).connect(node);
    await hears;
    // This only asks the worklet to finish; what it posts before its null still reaches the queue,
    // as a port keeps the order of its messages.
    return { rate: RATE, pieces, close: () => node.port.postMessage('finish') };
  } catch (error) {
    finish();
    throw error;
  }
}

async function openStream(): Promise<MediaStream> {
  try {
    return await navigator.mediaDevices.getUserMedia({
      audio: { channelCount: 1, echoCancellation: true, noiseSuppression: true, autoGainControl: true },
    });
  } catch (error) {
    const isRefused = (error as Error).name === 'NotAllowedError';
    throw new Error(
      isRefused
        ? t('Veyra may not use the microphone. Please allow it in your browser.')
        : t('No microphone was found.'),
    );
  }
}
