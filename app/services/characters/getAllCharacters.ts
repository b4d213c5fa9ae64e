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

/** The user's own characters. Skips those with an invalid card. */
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
  /** Everyone, including hidden characters. Use it to find a character by id. */
  everybody: Character[];
  /** Without adult characters if adult content is off. Use it to show chats and memories. */
  visible: Character[];
  /** Also without characters that other settings hide. Use it for lists to choose from. */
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

/** Adult content is off, and one of these is an adult character. */
export const isOneHidden = (ids: readonly string[], { everybody, visible }: Library): boolean =>
  everybody.some((character) => ids.includes(character.id) && !visible.includes(character));

/** Everyone, including hidden characters. Use it to find a character by id. */
export const getEverybody = async (): Promise<Character[]> => (await readLibrary()).everybody;

/** The characters that the user can choose from. */
export const getAllCharacters = async (): Promise<Character[]> => (await readLibrary()).offered;

/** The user's default character; the assistant if that one was deleted or is hidden. */
export async function getDefaultCharacter(library = readLibrary()): Promise<Character> {
  const [id, { visible }] = await Promise.all([UserPreferences.getDefaultCharIdSetting(), library]);
  return visible.find((character) => character.id === id) ?? VEYRA;
}

async function findImageModels(): Promise<SDModel[]> {
  const { ImageGenService } = await import('../imagegen/ImageGenService.ts');
  return ImageGenService.getAllSDModels();
}
