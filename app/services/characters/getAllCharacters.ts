import { CHARACTERS, VEYRA } from '../../models/characters/CHARACTERS.ts';
import type { Character } from '../../models/characters/Character.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { Database } from '../database/Database.ts';
import { UserPreferences } from '../settings/UserPreferences.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { buildCharacter } from './buildCharacter.ts';
import { showsAdultContent } from './safeguard/adultContent.ts';
import { isForAdults } from './safeguard/minors.ts';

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

/** All characters, the built-in ones first. */
export interface Library {
  /** For finding somebody by his id: nobody is missing. */
  everybody: Character[];
  /** Whose chats and thoughts show: without those who are tagged as adult content, while that is off. */
  visible: Character[];
  /** Whom the user is offered where he chooses: of the visible ones, those whom no other setting hides. */
  offered: Character[];
}

export async function readLibrary(): Promise<Library> {
  const [own, apps, onlyOwn, showsAdults] = await Promise.all([
    getUserCharacters(),
    UserSettingsService.getEnabledApps(),
    UserSettingsService.getSetting(UserSettingKey.HIDE_PRESET_CHARACTERS),
    showsAdultContent(),
  ]);
  const everybody = [...CHARACTERS, ...own];
  const visible = showsAdults ? everybody : everybody.filter(({ charCard }) => !isForAdults(charCard.data));
  const withLive2d = apps.includes('Live2dAppScreen');
  const offered = visible.filter(
    ({ type, charCard }) => (!onlyOwn || type === 'user') && (withLive2d || !charCard.data.tags?.includes('live2d')),
  );
  return { everybody, visible, offered };
}

/** For finding somebody by his id. */
export const getEverybody = async (): Promise<Character[]> => (await readLibrary()).everybody;

/** Whom the user is offered where he chooses. */
export const getAllCharacters = async (): Promise<Character[]> => (await readLibrary()).offered;

/** The one that the user prefers; the assistant in place of one that is gone or doesn't show. */
export async function getDefaultCharacter(library = readLibrary()): Promise<Character> {
  const [id, { visible }] = await Promise.all([UserPreferences.getDefaultCharIdSetting(), library]);
  return visible.find((character) => character.id === id) ?? VEYRA;
}

async function findImageModels(): Promise<SDModel[]> {
  const { ImageGenService } = await import('../imagegen/ImageGenService.ts');
  return ImageGenService.getAllSDModels();
}
