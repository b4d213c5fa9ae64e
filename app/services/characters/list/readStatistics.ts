import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { loadAllAgentsData } from '../../agents/agentFiles.ts';
import { Database } from '../../database/Database.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';

export interface CharacterStatistics {
  messages: number;
  chats: number;
  memories: number;
  agents: number;
  documents: number;
  enabledApps: readonly MiniAppName[];
}

/** Passes each value to `show` as soon as it is loaded. */
export async function readStatistics(
  { id, agentIds, referenceDocIds }: Character,
  show: (part: Partial<CharacterStatistics>) => void,
): Promise<void> {
  const { CHAT, MEMORY, REFERENCES } = await Database.getInstance();
  // The character's lists may contain ids of deleted entries.
  const countKnown = <Id>(ids: readonly Id[] | null | undefined, existing: readonly { id: Id }[]) =>
    existing.filter((one) => ids?.includes(one.id)).length;
  await Promise.all([
    loadAllAgentsData().then((all) => show({ agents: countKnown(agentIds, all) })),
    REFERENCES.getAllReferenceDocs().then((all) => show({ documents: countKnown(referenceDocIds, all) })),
    CHAT.countCharacterMessages(id).then((messages) => show({ messages })),
    CHAT.countCharacterSessions(id).then((chats) => show({ chats })),
    MEMORY.countMemoriesByCharacterId(id).then((memories) => show({ memories })),
    UserSettingsService.getEnabledApps().then((enabledApps) => show({ enabledApps })),
  ]);
}
