/*
 * Starts the llama.cpp loop for a chat. It collects the user's settings, initialises the backend,
 * and merges both with the chat's sampler preset and the model's prompt format into one options
 * object. Then it starts the loop either plainly or as a widget that outlives the screen. Unlike
 * the starts that go through `startLater`, a failure here rejects to the caller.
 */
import type { ReplOptions } from '../../../../phone/ports/LlamaCpp.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { LLAMACPP_LOG_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import type { SamplerPreset } from '../../../models/User.ts';
import { UserPreferences } from '../../settings/UserPreferences.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { NativeChatService } from './NativeChatService.ts';
import { sessionFileOf } from './sessionFileOf.ts';
import { VeyraChatService } from './VeyraChatService.ts';

export interface LlamaCppStart {
  modelPath: string;
  /**
   * Null when the model is to run without a separate vision model.
   */
  visionModelPath: string | null;
  fullPrompt: string;
  /** With its placeholders. */
  systemPrompt: string;
  samplerPreset: SamplerPreset;
  /**
   * Names the log file, and the session file unless the chat is temporary.
   */
  sessionId: string;
  isTemporary?: boolean;
  promptCacheId: string;
  mirostat: boolean;
  /** The loop goes on when the screen is closed. */
  inBackground: boolean;
}

export async function startReplLlamaCpp(engine: NativeChatService, start: LlamaCppStart): Promise<void> {
  // The reads don't depend on each other, so they run together. If one fails, nothing has been
  // started yet.
  const [settings, threads, mirostatTau, mirostatEta] = await Promise.all([
    UserSettingsService.getMultipleSettings([
      UserSettingKey.N_BATCH_SETTING,
      UserSettingKey.G_ATTN_N,
      UserSettingKey.G_ATTN_W,
      UserSettingKey.NO_MMAP_SETTING,
      UserSettingKey.GPU_DEVICE,
      UserSettingKey.HA_DEVICES,
      UserSettingKey.ENABLE_FLASH_ATTN,
    ]),
    UserPreferences.getNThreadsSetting(),
    UserPreferences.getMirostatTauSetting(),
    UserPreferences.getMirostatEtaSetting(),
  ]);
  // Must come before the options are built: the cache type and the number of GPU layers are
  // results of the initialisation.
  const { kvCacheType, ngl } = await VeyraChatService.llamaBackendInit();
  const { samplerPreset: sampler } = start;
  const format = engine.formattedModelSettings;
  // Some values depend on a choice. The devices are passed only if the GPU setting is 'qualcomm',
  // joined with commas, so ['a', 'b'] becomes "a,b". Mirostat is either mode 2 or 0; its tau and
  // eta are passed in both cases. The context size comes from the preset, in which `startREPL` has
  // already replaced a size of 0.
  const options: ReplOptions = {
    logFile: `${LLAMACPP_LOG_PATH}${start.sessionId}.log`,
    model: start.modelPath,
    unused: null,
    visionModel: start.visionModelPath,
    prompt: start.fullPrompt,
    systemPrompt: start.systemPrompt,
    stopString: format.antiprompt,
    inputPrefix: format.input_prefix,
    inputSuffix: format.input_suffix,
    sessionFile: start.isTemporary ? '' : sessionFileOf(start.sessionId),
    promptCacheFile: start.promptCacheId && `${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/${start.promptCacheId}`,
    npuDevices: settings[UserSettingKey.GPU_DEVICE] === 'qualcomm' ? settings[UserSettingKey.HA_DEVICES].join(',') : '',
    temperature: sampler.temp,
    dynamicTemperatureRange: sampler.dynamicTempRange,
    topP: sampler.topP,
    topK: sampler.topK,
    minP: sampler.minP,
    contextSize: sampler.contextSize,
    threads,
    batchSize: settings[UserSettingKey.N_BATCH_SETTING],
    flashAttention: settings[UserSettingKey.ENABLE_FLASH_ATTN],
    noMemoryMapping: settings[UserSettingKey.NO_MMAP_SETTING],
    kvCacheType,
    repetitionPenalty: sampler.repetitionPenalty,
    dryMultiplier: sampler.dryMultiplier,
    dryBase: sampler.dryBase,
    dryAllowedLength: sampler.dryAllowedLength,
    repetitionPenaltyRange: sampler.repetitionPenaltyRange,
    dryPenaltyRange: sampler.dryPenaltyRange,
    xtcProbability: sampler.xtcProbability,
    xtcThreshold: sampler.xtcThreshold,
    mirostatMode: start.mirostat ? 2 : 0,
    mirostatTau,
    mirostatEta,
    groupAttentionFactor: settings[UserSettingKey.G_ATTN_N],
    groupAttentionWidth: settings[UserSettingKey.G_ATTN_W],
    gpuLayers: ngl,
    longestReply: sampler.maxResponseLength,
  };
  // Both ways take the same options and the same `engine.run`, so a new option needs to be added
  // only once.
  if (start.inBackground) await phone.LlamaCpp.startReplWidget(options, engine.run);
  else await phone.LlamaCpp.repl_start(options, engine.run);
}
