/*
 * Recognises a whole utterance at once in a process of its own. The load operation must come
 * first, as it sets the recogniser that later calls share. Long sound is cut into parts at quiet
 * places, and their texts are joined in order.
 */
import sherpa from 'sherpa-onnx-node';
import { serveProcess } from '../shared/serveProcess.ts';
import { toFloat32 } from './samples.ts';

const SAMPLE_RATE = 16000;
/** In samples. Whisper processes at most 30 seconds at once. */
const LONGEST = 29 * SAMPLE_RATE;
/** Longer recordings are split at a pause after this number of samples. */
const CUT_AFTER = 20 * SAMPLE_RATE;
const BREATH = 0.1 * SAMPLE_RATE;

let recogniser: Awaited<ReturnType<typeof sherpa.OfflineRecognizer.createAsync>> | undefined;

const operations = {
  async load(folder: string, modelConfig: object): Promise<void> {
    // Relative file names in the configuration are resolved from here, so this precedes the
    // loading.
    process.chdir(folder);
    const featConfig = { sampleRate: SAMPLE_RATE, featureDim: 80 };
    recogniser = await sherpa.OfflineRecognizer.createAsync({ featConfig, modelConfig });
  },

  async recognise(said: Int16Array): Promise<string> {
    if (!recogniser) throw new Error('No recogniser is loaded.');
    const texts: string[] = [];
    // Empty sound skips the loop and gives an empty text.
    for (let rest = toFloat32(said); rest.length; ) {
      const length = rest.length > LONGEST ? quietestPlace(rest) : rest.length;
      const stream = recogniser.createStream();
      stream.acceptWaveform({ samples: rest.slice(0, length), sampleRate: SAMPLE_RATE });
      texts.push((await recogniser.decodeAsync(stream)).text.trim());
      rest = rest.subarray(length);
    }
    return texts.join(' ').trim();
  },
};

/**
 * Compares windows of 1600 samples between 20 and 29 seconds and returns the middle of the
 * quietest, or of the earliest if several are equal. If the window at 352000 wins in a recording
 * of 560000 samples, the cut is at 352800 and 207200 samples remain.
 */
function quietestPlace(samples: Float32Array): number {
  let quietest = { at: LONGEST, loudness: Number.POSITIVE_INFINITY };
  for (let at = CUT_AFTER; at + BREATH <= LONGEST; at += BREATH) {
    const loudness = samples.subarray(at, at + BREATH).reduce((sum, sample) => sum + Math.abs(sample), 0);
    if (loudness < quietest.loudness) quietest = { at: at + BREATH / 2, loudness };
  }
  return quietest.at;
}

export type SecondPassProcess = typeof operations;

serveProcess(operations);
