import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH, LLAMACPP_LOG_PATH, PROMPT_CACHE_LOCAL_FILE_PATH_BASE } from '../../../config/folders.ts';
import { t } from '../../../i18n/translation.ts';
import type { PromptSettings } from '../../../models/promptFormats.ts';
import type { InferenceSettings } from '../../../models/User.ts';
import { KVCacheType, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { markReply } from '../prompts/promptSettings.ts';
import { TurnChatService } from './TurnChatService.ts';
import { formatAddition } from './turnFormat.ts';

const HEXAGON_LIBRARY = `${APP_DATA_PATH}/hexagon-inference/libggml-hexagon.so`;
const NO_HEXAGON = 'Hexagon library not found. Please download the Hexagon Inference mini-app first.';

/** GGUF models on this device. */
export class VeyraChatService extends TurnChatService {
  constructor(
    formattedModelSettings: PromptSettings,
    private readonly inferenceSettings: InferenceSettings,
  ) {
    super(formattedModelSettings, phone.LlamaCpp);
  }

  /** Prepares the processor or accelerator. Needed before each loop and each `infer`. */
  static async llamaBackendInit(): Promise<{ kvCacheType: string; ngl: number }> {
    const settings = await UserSettingsService.getMultipleSettings([
      UserSettingKey.GPU_DEVICE,
      UserSettingKey.NGL,
      UserSettingKey.KV_CACHE_TYPE,
      UserSettingKey.HA_DEVICES,
      UserSettingKey.ENABLE_CPU_REPACK,
    ]);
    const device = settings[UserSettingKey.GPU_DEVICE];
    const cpuRepack = settings[UserSettingKey.ENABLE_CPU_REPACK];
    if (device) {
      const isNpu = device === 'qualcomm';
      try {
        if (isNpu && !(await phone.files.exists(HEXAGON_LIBRARY))) throw new Error(NO_HEXAGON);
        const devices = isNpu ? settings[UserSettingKey.HA_DEVICES].join(',') : device;
        await phone.LlamaCpp.llamaBackendInit(devices, isNpu, cpuRepack);
        return { kvCacheType: KVCacheType.F16, ngl: settings[UserSettingKey.NGL] };
      } catch (error) {
        console.warn(`${device} can't compute here:`, messageOf(error));
        await returnToProcessor();
      }
    }
    await phone.LlamaCpp.llamaBackendInit('', false, cpuRepack);
    return { kvCacheType: settings[UserSettingKey.KV_CACHE_TYPE], ngl: device ? 0 : settings[UserSettingKey.NGL] };
  }

  async regenLastMessage(instruction?: string): Promise<void> {
    if (!instruction) return this.send('', null, 'REGEN');
    return this.send(formatAddition(instruction, this.formattedModelSettings), null, 'ASK_MORE');
  }

  async continueLastMessage(prefix: string): Promise<void> {
    return this.send(markReply(prefix, this.formattedModelSettings), null, 'REGEN');
  }

  /** Settled when the model has the text. It writes nothing. */
  async replaceLastMessage(text: string): Promise<void> {
    return this.send(markReply(text, this.formattedModelSettings), null, 'REPLACE', null, true);
  }

  async infer(prompt: string, grammar: string | null): Promise<string> {
    await VeyraChatService.llamaBackendInit();
    return phone.LlamaCpp.infer(
      this.inferenceSettings.modelPath.replace(/^file:\/\//, ''),
      `${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/infer_cache`,
      `${LLAMACPP_LOG_PATH}infer.log`,
      prompt,
      this.formattedModelSettings.antiprompt,
      grammar,
      await UserSettingsService.getSetting(UserSettingKey.CONTEXT_LENGTH_SETTING),
      0.2,
      0,
      0.2,
      0,
      1024,
      -1,
      this.run,
    );
  }
}

/** Changes the setting, so that the user is told only once. */
async function returnToProcessor(): Promise<void> {
  await UserSettingsService.saveSetting(UserSettingKey.GPU_DEVICE, null);
  await UserSettingsService.saveSetting(UserSettingKey.NGL, 0);
  tell(
    t('Hardware Acceleration'),
    t("The chosen accelerator can't be used on this computer. Your models compute on the CPU from now on."),
  );
}
