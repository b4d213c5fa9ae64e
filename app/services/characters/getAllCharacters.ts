import { CHARACTERS } from '../../models/characters/CHARACTERS.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { Database } from '../database/Database.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { buildCharacter } from './buildCharacter.ts';

/** The characters the user made; one that can't be read is left out. */
export async function getUserCharacters(): Promise<Character[]> {
  const database = await Database.getInstance();
  const rows = await database.CHARACTERS.getAllUserCharacters();
  const models = rows.some(({ sdModelId }) => sdModelId) ? await findImageModels() : [];
  return rows.flatMap((row) => {
    try {
      return [buildCharacter(row, models)];
    } catch (error) {
      console.error(`The card of character ${row.id} is unreadable:`, error);
      return [];
    }
  });
}

/** Everybody the user can chat with: the built-in characters first. */
export async function getAllCharacters(): Promise<Character[]> {
  const [own, apps, onlyOwn] = await Promise.all([
    getUserCharacters(),
    UserSettingsService.getEnabledApps(),
    UserSettingsService.getSetting(UserSettingKey.HIDE_PRESET_CHARACTERS),
  ]);
  const withLive2d = apps.includes('Live2dAppScreen');
  return [...(onlyOwn ? [] : CHARACTERS), ...own].filter(
    ({ charCard }) => withLive2d || !charCard.data.tags?.includes('live2d'),
  );
}

async function findImageModels(): Promise<SDModel[]> {
  const { ImageGenService } = await import('../imagegen/ImageGenService.ts');
  return ImageGenService.getAllSDModels();
}
