import type { ChatLoop } from './chatLoop.ts';
import type { Path, Source } from './paths.ts';

/** The values of a chat loop, in the engine's own order. */
export interface ReplOptions {
  logFile: Path;
  model: Source;
  unused: null;
  visionModel: Path | null;
  prompt: string;
  systemPrompt: string;
  stopString: string;
  inputPrefix: string;
  inputSuffix: string;
  /** What the engine keeps, so that the next start is quicker: "" for nothing. */
  sessionFile: Path | '';
  promptCacheFile: Path | '';
  /** "HTP0,HTP1" and the like; "" for none. */
  npuDevices: string;
  temperature: number;
  dynamicTemperatureRange: number;
  topP: number;
  topK: number;
  minP: number;
  contextSize: number;
  /** 0 lets the engine choose. */
  threads: number;
  batchSize: number;
  flashAttention: boolean;
  noMemoryMapping: boolean;
  /** "f16" and the like. */
  kvCacheType: string;
  repetitionPenalty: number;
  dryMultiplier: number;
  dryBase: number;
  dryAllowedLength: number;
  repetitionPenaltyRange: number;
  dryPenaltyRange: number;
  xtcProbability: number;
  xtcThreshold: number;
  /** 0 or 2. */
  mirostatMode: number;
  mirostatTau: number;
  mirostatEta: number;
  groupAttentionFactor: number;
  groupAttentionWidth: number;
  gpuLayers: number;
  /** Tokens; limits only above 0. */
  longestReply: number;
}

/** GGUF models: chat loops, one-shot generation, image description. */
export interface LlamaCpp extends ChatLoop {
  repl_start(options: ReplOptions, run?: string): Promise<void>;
  startReplWidget(options: ReplOptions, run?: string): Promise<void>;
  killReplWidget(): Promise<void>;
  infer(
    model: Source,
    cacheFile: Path,
    logFile: Path,
    prompt: string,
    stopString: string,
    grammar: string | null | undefined,
    contextSize: number,
    a: 0.2,
    b: 0,
    c: 0.2,
    d: 0,
    tokenLimit: number,
    e: -1,
    run?: string,
  ): Promise<string>;
  llamaBackendInit(devices: string, isNpu: boolean, cpuRepack: boolean): Promise<void>;
  /** What else than the processor may compute on this kind of computer, by the names that `llamaBackendInit` takes. */
  accelerators(): Promise<string[]>;
  /** How the file itself lays out a conversation; "" when it doesn't say. */
  chatTemplateOf(model: Source): Promise<string>;
  /** How many tokens the model has learned to look back. */
  contextLengthOf(model: Source): Promise<number>;
  describe_img(model: Source, image: Path, projector: Path): Promise<string>;
  /** Of the JSON texts that the schema describes; its start rule is "root". A text that is required isn't empty, and none is endless. */
  json_schema_to_grammar(schema: string): Promise<string>;
  getNumberOfCPUCores(): Promise<number>;
  isCPUi8mmSupported(): Promise<boolean>;
  isCPUDotProdSupported(): Promise<boolean>;
  isAppearOnTopGranted(): Promise<boolean>;
}
