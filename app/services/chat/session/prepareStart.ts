import type { SamplerPreset } from '../../../models/User.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import type { ChatMessage } from '../turns/ChatState.ts';
import { describeChat } from './chatInfo.ts';
import { makeMemories } from './makeHelpers.ts';
import type { SessionCore } from './SessionCore.ts';
import { buildSystemPrompt } from './systemPrompt.ts';

/** What the engine starts from: system prompt and settings, and the whole stored conversation but what is unanswered. */
export async function prepareStart(
  core: SessionCore,
  unanswered: readonly ChatMessage[],
): Promise<Omit<ChatStart, 'onReady'>> {
  const { promptCacheId, character, greeting } = core.params;
  const settings = core.state.inferenceSettings;
  const database = await core.database();
  const stored = await database.findChatHistoryBySessionId(core.sessionId);
  const history = stored.filter(({ id }) => !unanswered.some((message) => message.id === id));
  await makeMemories(core, history);
  const systemPrompt = await buildSystemPrompt(core);
  const isDropped = core.rules.mayDropSystemPrompt && settings.promptSettings.disable_system_prompt;

  const newest = history.at(-1);
  core.lastReply = newest && newest.characterId !== 'user' ? newest.message : null;
  core.set({ chatInfo: describeChat(core, settings, systemPrompt) });
  return {
    sessionId: core.sessionId,
    promptCacheId,
    systemPrompt: isDropped ? '' : systemPrompt,
    inferenceSettings: settings,
    history: history.map(({ characterId, message }) => ({ fromUser: characterId === 'user', message })),
    character,
    greeting,
    samplerPreset: await findSampler(core, settings.samplerPresetId),
  };
}

async function findSampler({ rules }: SessionCore, id: string | null): Promise<SamplerPreset> {
  const presets =
    id && rules.usesSamplerPresets ? await UserSettingsService.getSetting(UserSettingKey.SAMPLER_PRESETS) : [];
  return presets.find((preset) => preset.id === id) ?? getSamplerSettings();
}
