import type { Events } from './events.ts';
import type { Path, Source } from './paths.ts';

export interface SherpaEvents {
  SPEECH_START: undefined;
  /** The run's audio ends soon. A text that is sent now follows without a gap. */
  SPEECH_ENDING: undefined;
  SPEECH_END: undefined;
  RECOGNISED_PARTIAL_SPEECH: string;
  RECOGNISED_SPEECH: string;
  FILE_PROCESSING_COMPLETE: undefined;
  /** The event's `side` tells whether speaking or listening has failed. */
  SHERPA_ERROR: string;
}

export type Provider = 'cpu' | 'nnapi';

/**
 * Paths of the second model's files, relative to the model folder. With a joiner it is a transducer, otherwise Whisper.
 */
export type SecondPass = [encoder: string, decoder: string, tokens: string, joiner: string];

/** Speech output and recognition with models on this machine. */
export interface Sherpa extends Events<SherpaEvents> {
  /** Sets the voice for all following texts. `dataDir` is "" for voices without espeak-ng data. */
  initTts(modelDir: Path, modelName: string, dataDir: Path, provider: Provider): Promise<void>;
  /**
   * Resolves when the text is queued. Each text ends with exactly one SPEECH_END or SHERPA_ERROR. Texts of the same run
   * are spoken one after the other; different runs are independent.
   */
  generateVoice(text: string, speaker: number, speed: number, run?: string): Promise<void>;
  /** Stops this run, or all runs, immediately. */
  stopTts(run?: string): Promise<void>;
  /** Frees the memory when nobody speaks with the voice any more. */
  disposeTts(): Promise<void>;
  initStt(
    secondPass: boolean,
    modelFolder: Path,
    ...settings: [...SecondPass, Provider, whisperLanguage: string, minSilenceSeconds: number, maxSeconds: number]
  ): Promise<void>;
  /** Resolves when it is listening. It listens until it is stopped. */
  startRecognisingVoice(): Promise<void>;
  /** Words that were spoken before the stop are still recognised. */
  stopRecognisingVoice(): Promise<void>;
  /** Accepts WAV files with one channel, 16 kHz and 16 bits. */
  startRecognisingAudioFile(source: Source): Promise<void>;
  disposeStt(): Promise<void>;
}

/** Streamed audio with one channel and 16 bits. */
export interface PcmSound {
  rate: number;
  pieces: AsyncIterable<Int16Array>;
}

export interface RecognisedText {
  text: string;
  /** The utterance has ended. The next text belongs to a new one. */
  isFinal: boolean;
}

/** The device's part, which runs the models. The page plays and records the sound. */
export interface SherpaPageSide extends Pick<Sherpa, 'disposeTts' | 'initStt' | 'disposeStt'> {
  /** Returns the sample rate. */
  initTts(...voice: Parameters<Sherpa['initTts']>): Promise<number>;
  /** Returns immediately. The sound arrives while it is generated, until the signal aborts. */
  speak(text: string, speaker: number, speed: number, signal: AbortSignal): Promise<PcmSound>;
  /** The last texts arrive some time after the end of the sound. */
  recognise(sound: PcmSound): Promise<AsyncIterable<RecognisedText>>;
  recogniseFile(source: Source, signal: AbortSignal): Promise<AsyncIterable<RecognisedText>>;
}
