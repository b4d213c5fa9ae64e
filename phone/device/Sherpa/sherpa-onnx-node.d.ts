/** The parts of the package that are used here. TypeScript doesn't find the package's own types. */
declare module 'sherpa-onnx-node' {
  interface Samples {
    samples: Float32Array;
    sampleRate: number;
  }
  interface OfflineTts {
    sampleRate: number;
    generateAsync(request: {
      text: string;
      sid: number;
      speed: number;
      /** Returning false stops after the current sentence. */
      onProgress(made: { samples: Float32Array; progress: number }): boolean;
    }): Promise<Samples>;
  }
  interface Stream {
    acceptWaveform(sound: Samples): void;
  }
  interface OnlineRecognizer {
    createStream(): Stream;
    isReady(stream: Stream): boolean;
    decode(stream: Stream): void;
    isEndpoint(stream: Stream): boolean;
    reset(stream: Stream): void;
    getResult(stream: Stream): { text: string };
  }
  interface OfflineRecognizer {
    createStream(): Stream;
    decodeAsync(stream: Stream): Promise<{ text: string }>;
  }
  const sherpa: {
    OfflineTts: { createAsync(config: object): Promise<OfflineTts> };
    OnlineRecognizer: new (config: object) => OnlineRecognizer;
    OfflineRecognizer: { createAsync(config: object): Promise<OfflineRecognizer> };
  };
  export default sherpa;
}
