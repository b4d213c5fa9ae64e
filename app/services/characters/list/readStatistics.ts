import type { MiniAppName } from '../../../models/apps/MiniAppDefinition.ts';
import type { Character } from '../../../models/characters/Character.ts';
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

/** Each value is handed over as soon as it is known. */
export async function readStatistics(
  { id, agentIds, referenceDocIds }: Character,
  show: (part: Partial<CharacterStatistics>) => void,
): Promise<void> {
  show({ agents: agentIds?.filter(Boolean).length ?? 0, documents: referenceDocIds?.length ?? 0 });
  const { CHAT, MEMORY } = await Database.getInstance();
  await Promise.all([
    CHAT.countCharacterMessages(id).then((messages) => show({ messages })),
    CHAT.countCharacterSessions(id).then((chats) => show({ chats })),
    MEMORY.countMemoriesByCharacterId(id).then((memories) => show({ memories })),
    UserSettingsService.getEnabledApps().then((enabledApps) => show({ enabledApps })),
  ]);
}
