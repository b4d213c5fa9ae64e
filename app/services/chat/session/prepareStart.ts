/*
 * Gathers what the engine needs to begin or resume a chat: stored history, sampler and system
 * prompt. On the way it notes in the session where this start picks up, and describes the chat for
 * display. The sampler is found first because the system prompt is built with it.
 */
import type { SamplerPreset } from '../../../models/User.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';
import type { ChatStart } from '../replies/startREPL.ts';
import { chatImageAddress } from './chatImages.ts';
import { describeChat } from './chatInfo.ts';
import { makeMemories } from './makeHelpers.ts';
import type { SessionCore } from './SessionCore.ts';
import { buildSystemPrompt } from './systemPrompt.ts';

/** System prompt, settings, and all stored messages but the one that is being sent. */
export async function prepareStart(core: SessionCore): Promise<Omit<ChatStart, 'onReady'>> {
  const { promptCacheId, character, greeting } = core.params;
  const settings = core.state.inferenceSettings;
  const database = await core.database();
  const stored = await database.findChatHistoryBySessionId(core.sessionId);
  // The message being sent may be stored already and would otherwise reach the model twice. When
  // none is being sent, the timestamp is undefined and all messages stay.
  const history = stored.filter(({ timestamp }) => timestamp !== core.engine.sending?.timestamp);
  await makeMemories(core, history);
  const samplerPreset = await findSampler(core);
  // Both are needed: the user's setting has no effect where the session's rules don't allow it.
  const isDropped = core.rules.mayDropSystemPrompt && settings.promptSettings.disable_system_prompt;
  const systemPrompt = isDropped ? '' : await buildSystemPrompt(core, samplerPreset);

  const newest = history.at(-1);
  // History runs from oldest to newest. Without any message the start is 0.
  core.startedFrom = newest?.timestamp ?? 0;
  // Null when the user spoke last, so an older reply isn't taken for the latest message.
  core.lastReply = newest && newest.characterId !== 'user' ? newest.message : null;
  core.set({ chatInfo: describeChat(core, settings, systemPrompt) });
  return {
    sessionId: core.sessionId,
    promptCacheId,
    systemPrompt,
    inferenceSettings: settings,
    history: history.map(({ characterId, message, imgPath }) => {
      // Only the user's pictures go to the model. Of a reply just the text is passed on.
      const fromUser = characterId === 'user';
      return { fromUser, message, imgPath: fromUser && imgPath ? chatImageAddress(imgPath) : null };
    }),
    character,
    greeting,
    samplerPreset,
  };
}

export async function findSampler({ rules, state }: SessionCore): Promise<SamplerPreset> {
  const id = state.inferenceSettings.samplerPresetId;
  const presets =
    id && rules.usesSamplerPresets ? await UserSettingsService.getSetting(UserSettingKey.SAMPLER_PRESETS) : [];
  // A preset that was deleted, or an id that the rules ignore, leads to the default sampler.
  // Without an id the stored presets aren't even read.
  return presets.find((preset) => preset.id === id) ?? getSamplerSettings();
}
