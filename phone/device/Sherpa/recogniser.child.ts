import sherpa from 'sherpa-onnx-node';
import { serveProcess } from '../shared/serveProcess.ts';
import { toFloat32 } from './samples.ts';

/** The sample rate that all recognition models expect. */
const SAMPLE_RATE = 16000;
/** Silence that is added at the end, because a streaming model returns a word only after hearing what follows. */
const TAIL_SECONDS = 0.8;

interface Loaded {
  recogniser: InstanceType<typeof sherpa.OnlineRecognizer>;
  streams: Map<number, ReturnType<Loaded['recogniser']['createStream']>>;
}
let loaded: Loaded | undefined;

/** The text of the current utterance, and whether the utterance has ended. */
interface Understood {
  text: string;
  isEnd: boolean;
}

function take(id: number, samples: Float32Array): Understood {
  const stream = loaded?.streams.get(id);
  if (!loaded || !stream) throw new Error('The recogniser has stopped unexpectedly.');
  const { recogniser } = loaded;
  stream.acceptWaveform({ samples, sampleRate: SAMPLE_RATE });
  while (recogniser.isReady(stream)) recogniser.decode(stream);
  const text = recogniser.getResult(stream).text.trim();
  const isEnd = recogniser.isEndpoint(stream);
  if (isEnd) recogniser.reset(stream);
  return { text, isEnd };
}

const operations = {
  load(folder: string, modelConfig: object, minSilence: number, longest: number): void {
    process.chdir(folder);
    const recogniser = new sherpa.OnlineRecognizer({
      featConfig: { sampleRate: SAMPLE_RATE, featureDim: 80 },
      modelConfig,
      enableEndpoint: true,
      rule1MinTrailingSilence: Math.max(2.4, minSilence),
      rule2MinTrailingSilence: minSilence,
      rule3MinUtteranceLength: longest,
    });
    loaded = { recogniser, streams: new Map() };
  },

  begin(id: number): void {
    if (loaded) loaded.streams.set(id, loaded.recogniser.createStream());
  },

  hear: (id: number, samples: Int16Array): Understood => take(id, toFloat32(samples)),

  /** Called after the last samples. Returns the final text. */
  finish(id: number): string {
    const { text } = take(id, new Float32Array(TAIL_SECONDS * SAMPLE_RATE));
    loaded?.streams.delete(id);
    return text;
  },
};

export type RecogniserProcess = typeof operations;

serveProcess(operations);
