import type { Events } from './events.ts';
import type { Path, Source } from './paths.ts';

export interface SherpaEvents {
  SPEECH_START: undefined;
  /** The audio of this run ends soon. A text that is queued now follows without a gap. */
  SPEECH_ENDING: undefined;
  SPEECH_END: undefined;
  RECOGNISED_PARTIAL_SPEECH: string;
  RECOGNISED_SPEECH: string;
  FILE_PROCESSING_COMPLETE: undefined;
  /** `side` says whether speaking or listening has failed. */
  SHERPA_ERROR: string;
}

export type Provider = 'cpu' | 'nnapi';

/** The second pass: paths below the model folder. With a joiner it is a transducer, without one it is Whisper. */
export type SecondPass = [encoder: string, decoder: string, tokens: string, joiner: string];

/** Speech on this machine: its own voices and its own recogniser. */
export interface Sherpa extends Events<SherpaEvents> {
  /** The voice of all texts from now on. "" stands for a voice without espeak-ng data. */
  initTts(modelDir: Path, modelName: string, dataDir: Path, provider: Provider): Promise<void>;
  /**
   * Done when the text is taken. Each ends in exactly one SPEECH_END or SHERPA_ERROR. Texts of one run are heard one
   * after the other; different runs wait for nobody.
   */
  generateVoice(text: string, speaker: number, speed: number, run?: string): Promise<void>;
  /** Silent at once: this run, or everything. */
  stopTts(run?: string): Promise<void>;
  /** Gives the memory back as soon as nobody speaks with the voice. */
  disposeTts(): Promise<void>;
  initStt(
    secondPass: boolean,
    modelFolder: Path,
    ...settings: [...SecondPass, Provider, whisperLanguage: string, minSilenceSeconds: number, maxSeconds: number]
  ): Promise<void>;
  /** Done when it hears, and then until stopped. */
  startRecognisingVoice(): Promise<void>;
  /** What was said up to now still comes. */
  stopRecognisingVoice(): Promise<void>;
  /** WAV with one channel, 16 kHz and 16 bit. */
  startRecognisingAudioFile(source: Source): Promise<void>;
  disposeStt(): Promise<void>;
}

/** Streamed audio: one channel, 16 bit. */
export interface PcmSound {
  rate: number;
  pieces: AsyncIterable<Int16Array>;
}

export interface RecognisedText {
  text: string;
  /** The utterance is over; the next text begins afresh. */
  isFinal: boolean;
}

/** The device's part: it runs the models. Loudspeaker and microphone belong to the page. */
export interface SherpaPageSide extends Pick<Sherpa, 'disposeTts' | 'initStt' | 'disposeStt'> {
  /** Gives the rate of the voice. */
  initTts(...voice: Parameters<Sherpa['initTts']>): Promise<number>;
  /** Done at once; the pieces follow as they are made, until the signal. */
  speak(text: string, speaker: number, speed: number, signal: AbortSignal): Promise<PcmSound>;
  /** The texts end some time after the sound. */
  recognise(sound: PcmSound): Promise<AsyncIterable<RecognisedText>>;
  recogniseFile(source: Source, signal: AbortSignal): Promise<AsyncIterable<RecognisedText>>;
}
