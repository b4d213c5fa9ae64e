import type { ChatLoop } from './chatLoop.ts';
import type { Path, Source } from './paths.ts';

/** A file with this ending says that the chat's state beside it holds what was changed or deleted. */
export const OUTDATED = '.outdated';

/** The settings of a chat loop, in the order that the engine expects. */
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
  /** Stores the engine's state, so that the next start is faster. "" stores nothing. */
  sessionFile: Path | '';
  promptCacheFile: Path | '';
  /** For example "HTP0,HTP1". "" uses no neural processor. */
  npuDevices: string;
  temperature: number;
  dynamicTemperatureRange: number;
  topP: number;
  topK: number;
  minP: number;
  contextSize: number;
  /** 0 chooses automatically. */
  threads: number;
  batchSize: number;
  flashAttention: boolean;
  noMemoryMapping: boolean;
  /** For example "f16". */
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
  /** In tokens. 0 or less means no limit. */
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
  /** Hardware other than the processor that this computer supports, by the names for `llamaBackendInit`. */
  accelerators(): Promise<string[]>;
  /** The chat template in the model file. "" if there is none. */
  chatTemplateOf(model: Source): Promise<string>;
  /** The context length that the model was trained for. */
  contextLengthOf(model: Source): Promise<number>;
  describe_img(model: Source, image: Path, projector: Path): Promise<string>;
  /**
   * A grammar for JSON that matches the schema. Its start rule is "root". Required texts aren't empty, and all texts
   * have a maximum length.
   */
  json_schema_to_grammar(schema: string): Promise<string>;
  getNumberOfCPUCores(): Promise<number>;
  isCPUi8mmSupported(): Promise<boolean>;
  isCPUDotProdSupported(): Promise<boolean>;
  isAppearOnTopGranted(): Promise<boolean>;
}
