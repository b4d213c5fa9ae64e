import type { ChatHistoryEntry } from '../../database/ChatTables.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import type { RecalledMemory } from '../context/contextSources.ts';
import type { SessionCore } from './SessionCore.ts';
import type { Embeddings } from './SessionServices.ts';

/** Characters that a token stands for, and the share of the context that the conversation may fill. */
const CHARACTERS_PER_TOKEN = 5;
const SHARE_OF_CONTEXT = 2 / 3;

/** The system prompt of this chat, its placeholders not filled. On the way the memories and references are made. */
export async function buildSystemPrompt(core: SessionCore, history: ChatHistoryEntry[]): Promise<string> {
  const { params, helpers } = core;
  const referenceNote = await prepareReferences(core);
  const memory = await prepareMemories(core, history);
  let prompt = params.prompt;
  const remembered = memory?.summary || (core.rules.alwaysRemembers && memory?.rawText);
  if (!referenceNote && memory && remembered) {
    core.set({ lastMemory: memory });
    prompt += `\n\n${params.character.charCard.data.name} remembers previously:\n[${remembered}]`;
  }
  prompt += referenceNote;
  const agentsPrompt = helpers.agents?.getSystemPrompt();
  return agentsPrompt ? `${prompt}\n\n${agentsPrompt}` : prompt;
}

async function embeddingsOf({ helpers, services }: SessionCore): Promise<Embeddings | undefined> {
  if (!helpers.embeddings && services.createEmbeddings) {
    const embeddings = await services.createEmbeddings();
    helpers.embeddings = embeddings;
    Promise.resolve(embeddings.primeCaches()).catch(console.warn);
  }
  return helpers.embeddings;
}

/** What a single attached document is about; "" without one. */
async function prepareReferences(core: SessionCore): Promise<string> {
  const { helpers, services, state, params } = core;
  if (!services.createReferences || !state.enabledApps.includes('ReferencesAppScreen')) return '';
  if (!helpers.references) {
    const embeddings = await embeddingsOf(core);
    if (embeddings) helpers.references = await services.createReferences(embeddings, params.referenceIds);
  }
  const [id, ...others] = params.referenceIds;
  if (id === undefined || others.length) return '';
  const [summary, document] = await Promise.all([
    services.getReferenceOverallSummary?.(id),
    core.database().then(({ REFERENCES }) => REFERENCES.findReferenceById(id)),
  ]);
  if (!summary || !document) return '';
  const name = document.originalFilename;
  return `\n\n{{user}} has attached a reference document (${name}) to discuss with {{char}}. This is the document's overall summary:\n[${summary}]`;
}

/** Gives the memory with which a new chat begins. */
async function prepareMemories(
  core: SessionCore,
  history: ChatHistoryEntry[],
): Promise<RecalledMemory | null | undefined> {
  const { helpers, services, state, rules, params } = core;
  const characterId = params.character.id;
  const settings = await UserSettingsService.getMultipleSettings([
    UserSettingKey.LTM_DISABLED_CHAR_IDS,
    UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS,
    UserSettingKey.LTM_INJECT_LAST_MEMORY,
    UserSettingKey.CONTEXT_LENGTH_SETTING,
  ]);
  core.collectsMemories = !settings[UserSettingKey.LTM_DISABLED_AUTO_COLLECT_CHAR_IDS].includes(characterId);
  const isWanted =
    state.enabledApps.includes('LongTermMemoryScreen') &&
    !settings[UserSettingKey.LTM_DISABLED_CHAR_IDS].includes(characterId);
  if (helpers.memories) return state.lastMemory;
  if (!services.createMemories || !isWanted) return undefined;
  const embeddings = await embeddingsOf(core);
  if (!embeddings) throw new Error('Failed to create embedding service for LTM');
  const room = settings[UserSettingKey.CONTEXT_LENGTH_SETTING] * CHARACTERS_PER_TOKEN * SHARE_OF_CONTEXT;
  const cutOff = rules.leavesOutFreshMemories ? endOfForgotten(history, room) : null;
  helpers.memories = await services.createMemories(characterId, embeddings, cutOff);
  const remembers = rules.alwaysRemembers || settings[UserSettingKey.LTM_INJECT_LAST_MEMORY];
  return !history.length && remembers ? helpers.memories.recallLastMemory(characterId) : undefined;
}

/** Up to when the conversation has left the engine's context: the model still knows what came later. */
export function endOfForgotten(history: ChatHistoryEntry[], room: number): number {
  let length = 0;
  for (const { message, timestamp } of [...history].reverse()) {
    length += message.length;
    if (length > room) return timestamp;
  }
  return Date.now();
}
