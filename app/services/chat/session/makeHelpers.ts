import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { ChatReferences } from '../../subsystems.ts';
import { messageOf } from '../../utils/errors.ts';
import { continueOnFailure } from '../turns/continueOnFailure.ts';
import { attachedIds } from './attachedDocuments.ts';
import { catchUpMemories } from './chatMemories.ts';
import type { SessionCore } from './SessionCore.ts';

const NO_TRANSLATION_MODELS =
  'You have enabled the Offline Translator mini-app in Veyra but have not downloaded any translation models. If you do not wish to use this feature, please remove the Offline Translator mini-app.';

/** Agents and translators. */
export async function makeTalkHelpers(core: SessionCore): Promise<void> {
  const { type, agentIds } = core.params.character;
  const { enabledApps } = core.state;
  if (enabledApps.includes('AgentsAppScreen')) {
    await core.helpers.makeAgents(type === 'assistant' ? undefined : (agentIds ?? []));
  }
  if (enabledApps.includes('TranslatorAppScreen')) await makeTranslators(core);
}

/** The chat works without them after a failure. */
async function makeTranslators(core: SessionCore): Promise<void> {
  const settings = await UserSettingsService.getSetting(UserSettingKey.TRANSLATE_LLM_SETTINGS);
  try {
    if (settings) {
      const { fromLang, modelLang, toLang } = settings;
      await core.helpers.makeTranslators(`${fromLang}-${modelLang}`, `${modelLang}-${toLang}`);
      core.translation = settings;
    } else if (core.rules.translatesMessages) {
      const pair = await UserSettingsService.getSetting(UserSettingKey.TRANSLATE_LAST_SELECTED_MODEL);
      core.set({ messageTranslator: await core.helpers.makeMessageTranslator(pair) });
    }
  } catch (error) {
    const isMissing = messageOf(error).includes('not downloaded');
    // The pair was only looked at in the Translator.
    if (isMissing && !settings) return;
    core.alert('Error initializing translator', isMissing ? NO_TRANSLATION_MODELS : error);
  }
}

/** The user may have installed the mini-app since the chat was opened. */
export async function findReferences(core: SessionCore): Promise<ChatReferences | undefined> {
  const { helpers, params } = core;
  if (!helpers.references && (await UserSettingsService.getEnabledApps()).includes('ReferencesAppScreen')) {
    const ids = new Set([...params.referenceIds, ...attachedIds(params)]);
    await continueOnFailure(core, () => helpers.makeReferences([...ids]));
  }
  return helpers.references;
}

/** Documents and long-term memory, where they aren't created yet. */
export async function makeMemories(core: SessionCore, history: ChatHistoryEntry[]): Promise<void> {
  const { helpers, state, rules, params } = core;
  const { id } = params.character;
  await findReferences(core);
  // The user may have deleted or corrected it since.
  if (core.firstMemory) core.firstMemory = await (await core.database()).MEMORY.findMemoryById(core.firstMemory.id);

  const settings = await UserSettingsService.getMultipleSettings([
    UserSettingKey.LTM_DISABLED_CHAR_IDS,
    UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS,
    UserSettingKey.LTM_INJECT_LAST_MEMORY,
  ]);
  core.collectsMemories = !settings[UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS].includes(id);
  const isForgetful = settings[UserSettingKey.LTM_DISABLED_CHAR_IDS].includes(id);
  if (helpers.memories || isForgetful || !state.enabledApps.includes('LongTermMemoryScreen')) return;
  const chat = { sessionId: core.sessionId, room: () => core.engine.talkRoom };
  await continueOnFailure(core, () => helpers.makeMemories(id, chat));
  void catchUpMemories(core);
  const remembers = rules.alwaysRemembers || settings[UserSettingKey.LTM_INJECT_LAST_MEMORY];
  if (!history.length && remembers) core.firstMemory = (await core.helpers.memories?.recallLastMemory(id)) ?? null;
}
