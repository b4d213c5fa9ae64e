import { phone } from '../../../../phone/ports/phone.ts';
import type { SamplerPreset } from '../../../models/User.ts';
import { USER_SETTING_DEFAULTS, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatService } from '../ChatService.ts';
import { conversationRoom } from '../context/contextRoom.ts';
import { fillPlaceholders } from '../prompts/placeholders.ts';
import { withoutDoubledStopString } from '../prompts/promptSettings.ts';
import { formatPromptWithChatHistory } from '../prompts/startPrompt.ts';
import { type ChatServiceRequest, getChatService } from './getChatService.ts';
import { NativeChatService } from './NativeChatService.ts';
import { startReplExecutorch } from './startReplExecutorch.ts';
import { startReplLiteRTLM } from './startReplLiteRTLM.ts';
import { startReplLlamaCpp } from './startReplLlamaCpp.ts';
import { VeyraExecutorchChatService } from './VeyraExecutorchChatService.ts';
import { VeyraLiteRTLMChatService } from './VeyraLiteRTLMChatService.ts';

export interface ChatStart extends ChatServiceRequest {
  /** Chats with the same id share the processed beginning of their prompt. "" turns that off. */
  promptCacheId: string;
  /** The chat won't be opened again, so the engine stores no session of it. */
  isTemporary?: boolean;
  samplerPreset: SamplerPreset;
}

/** Starts the engine for a chat. On this device it still loads when this returns; `onReady` says when it is ready. */
export async function startREPL(start: ChatStart): Promise<ChatService> {
  const engine = await getChatService(start);
  try {
    if (await UserSettingsService.getSetting(UserSettingKey.LOGCAT_ENABLED)) {
      await phone.VeyraNativeUtils.startLogCat();
    }
    if (engine instanceof NativeChatService) {
      engine.onReady(start.onReady);
      await startLoop(engine, start);
    }
    return engine;
  } catch (error) {
    engine.dispose();
    throw error;
  }
}

/** Earlier versions took a context length of 0, with which no chat opens. */
const withContext = (preset: SamplerPreset): SamplerPreset =>
  preset.contextSize > 0
    ? preset
    : { ...preset, contextSize: USER_SETTING_DEFAULTS[UserSettingKey.CONTEXT_LENGTH_SETTING] };

async function startLoop(engine: NativeChatService, start: ChatStart): Promise<void> {
  const { systemPrompt, inferenceSettings, history, character, greeting } = start;
  const samplerPreset = withContext(start.samplerPreset);
  const format = engine.formattedModelSettings;
  const modelPath = inferenceSettings.modelPath.replace(/^file:\/\//, '');
  if (!modelPath) throw new Error('No model is selected yet. Choose one in the inference settings.');
  engine.room = conversationRoom(systemPrompt, inferenceSettings, samplerPreset);
  const fill = (text: string) => fillPlaceholders(text, inferenceSettings, character);

  if (engine instanceof VeyraLiteRTLMChatService) {
    const systemText = fill(format.sys_prompt_start + systemPrompt + format.sys_prompt_end);
    return startReplLiteRTLM(engine, { modelPath, systemText, history, samplerPreset });
  }
  const fullPrompt = fill(formatPromptWithChatHistory(systemPrompt, format, history, character, greeting));
  if (engine instanceof VeyraExecutorchChatService) {
    return startReplExecutorch(engine, { modelPath, fullPrompt, samplerPreset });
  }
  const apps = await UserSettingsService.getEnabledApps();
  await phone.LlamaCpp.repl_send_msg('STOP_INFER', 1, null, null, null);
  return startReplLlamaCpp(engine, {
    modelPath,
    visionModelPath: inferenceSettings.visionModelPath === 'mobilevlm' ? null : inferenceSettings.visionModelPath,
    fullPrompt,
    // The engine searches for this text in `fullPrompt`, so both are treated alike.
    systemPrompt: withoutDoubledStopString(systemPrompt, format.antiprompt),
    samplerPreset,
    sessionId: start.sessionId,
    isTemporary: start.isTemporary,
    promptCacheId: start.promptCacheId,
    mirostat: apps.includes('MiroStatScreen'),
    inBackground: apps.includes('BackgroundInferenceAppScreen'),
  });
}
