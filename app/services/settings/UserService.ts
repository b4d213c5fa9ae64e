import { phone } from '../../../phone/ports/phone.ts';
import {
  APP_DATA_PATH,
  CACHES,
  CHAR_EXT_LOCAL_FILE_PATH_BASE,
  DOCUMENTS,
  PROMPT_CACHE_LOCAL_FILE_PATH_BASE,
  SESSIONS_LOCAL_FILE_PATH_BASE,
  TEMPORARY,
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
} from '../../config/folders.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { unsavedKey } from '../characters/editor/unsavedCharacter.ts';
import { deleteUnusedChatImages } from '../chat/session/chatImages.ts';
import { draftKeys } from '../chat/turns/Draft.ts';
import { Database } from '../database/Database.ts';
import { DreamService } from '../dreams/DreamService.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { cancelProactiveMessages } from '../notifications/cancelProactiveMessages.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { deleteAllFilesInFolder, getFolderSize } from '../utils/files.ts';
import { UserPreferences } from './UserPreferences.ts';
import { UserSettingsService } from './UserSettingsService.ts';

const CHAT_IMAGES = `${DOCUMENTS}/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`;
const USER_CHARACTERS = `${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`;

const LLM_CACHES = [PROMPT_CACHE_LOCAL_FILE_PATH_BASE, SESSIONS_LOCAL_FILE_PATH_BASE];

/** The folders of prompts, sessions, logs and generated images lie in the second one. */
const ALL_CACHES = [CHAR_EXT_LOCAL_FILE_PATH_BASE, CACHES, TEMPORARY];

/** Chores that concern several stores at once, and the small preferences. */
export class UserService extends UserPreferences {
  /** Removes what a mini-app downloaded. The list of enabled mini-apps stays as it is. */
  static async disableApp(screen: MiniAppName): Promise<void> {
    const { VEYRA_APPS } = await import('../../models/apps/VEYRA_APPS.ts');
    const app = VEYRA_APPS.find((known) => known.screen === screen);
    await app?.onUninstall?.();
    if (app?.app_data_dirname) await phone.files.delete(`${APP_DATA_PATH}/${app.app_data_dirname}`);
  }

  /** Saves the global engine set-up and drops what was made for the earlier one. */
  static async saveInferenceSettings(setUp: InferenceSettings): Promise<void> {
    await UserSettingsService.saveInferenceSettings(setUp);
    await UserService.clearCaches();
    await UserService.deleteAllTasks();
  }

  /** Packs all of the user's data into an archive of this name, and lets the user share or save it. */
  static async backupData(fileName: string, progress: (text: string) => void): Promise<void> {
    const { backupData } = await import('../backup/backupData.ts');
    await backupData(fileName, progress);
  }

  static async clearChatHistory(): Promise<void> {
    await (await Database.getInstance()).deleteAllChats();
    await cancelProactiveMessages();
    await deleteAllFilesInFolder(SESSIONS_LOCAL_FILE_PATH_BASE);
    await deleteAllFilesInFolder(CHAT_IMAGES);
    console.log('All chat history cleared');
  }

  static async clearLLMCaches(): Promise<void> {
    for (const folder of LLM_CACHES) await deleteAllFilesInFolder(folder);
  }

  static async clearCaches(): Promise<void> {
    for (const folder of ALL_CACHES) await deleteAllFilesInFolder(folder);
  }

  /** In bytes. */
  static calculateCacheSize(): Promise<number> {
    return sizeOf(ALL_CACHES);
  }

  static calculateConversationHistorySize(): Promise<number> {
    return sizeOf([CHAT_IMAGES, SESSIONS_LOCAL_FILE_PATH_BASE]);
  }

  /** All background tasks, and the memories they would have filled. */
  static async deleteAllTasks(): Promise<void> {
    await TaskMgrService.deleteAllTasks();
    await LongTermMemoryService.deleteAllEmptyMemories();
  }

  /** Deletes a character the user made, with all that belongs to it. The user's own messages stay. */
  static async deleteCharacter(rowId: number): Promise<void> {
    const database = await Database.getInstance();
    const character = await database.CHARACTERS.findUserCharacterById(rowId);
    if (!character) throw new Error(`Character ID ${rowId} not found`);
    const characterId = `custom-${rowId}`;
    const { image, backgroundImage, chatBackgroundImage } = character;
    for (const picture of [image, backgroundImage, chatBackgroundImage]) if (picture) await deletePicture(picture);
    await deleteExpressions(characterId);
    const pictures = await database.findChatPictures({ characterId });
    await database.deleteChatHistoryGroupByCharacterId(characterId);
    await database.deleteChatHistoryByCharacterId(characterId);
    await deleteUnusedChatImages(pictures);
    await LongTermMemoryService.forgetAllByCharacterId(characterId);
    await DreamService.deleteAllScheduledNotifsForCharId(characterId);
    const unread = await database.findUnreadMessagesByCharacterId(characterId);
    await Promise.all(unread.map(({ id }) => database.deleteUnreadMessageById(id)));
    await database.CHARACTERS.deleteUserCharacterById(rowId);
    for (const key of [unsavedKey(rowId), ...draftKeys(characterId)]) await phone.store.remove(key);
    await phone.files.delete(`${PROMPT_CACHE_LOCAL_FILE_PATH_BASE}/${characterId}`);
  }
}

async function sizeOf(folders: string[]): Promise<number> {
  const sizes = await Promise.all(folders.map(getFolderSize));
  return sizes.reduce((sum, size) => sum + size, 0);
}

/** Some names stand for no file, such as those of built-in backgrounds. A folder is never meant. */
async function deletePicture(name: string): Promise<void> {
  const path = `${DOCUMENTS}/${name}`;
  const found = await phone.files.stat(path).catch(() => undefined);
  if (found?.isFile) await phone.files.delete(path);
}

async function deleteExpressions(characterId: string): Promise<void> {
  const files = await phone.files.list(USER_CHARACTERS);
  const own = files.filter((file) => file.isFile && file.name.startsWith(`${characterId}-`));
  await Promise.all(own.map((file) => phone.files.delete(file.path)));
}
