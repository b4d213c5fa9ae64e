import type { FileEntry } from '../../../phone/ports/files.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_HISTORY_CLEARED } from '../../config/channels.ts';
import {
  APP_DATA_PATH,
  CACHES,
  CHAR_EXT_LOCAL_FILE_PATH_BASE,
  DOCUMENTS,
  FORMER_CREATOR_PICTURES,
  LLAMACPP_LOG_PATH,
  PICKED_FILES,
  RESIZED_PICTURES,
  SESSIONS_LOCAL_FILE_PATH_BASE,
  TEMPORARY,
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
} from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import type { InferenceSettings } from '../../models/User.ts';
import { unsavedKey } from '../characters/editor/unsavedCharacter.ts';
import { deleteUnusedPictures } from '../characters/unusedPictures.ts';
import { CAMPAIGN_GAME } from '../chat/campaign/keptCampaign.ts';
import { deleteDrafts } from '../chat/turns/Draft.ts';
import { Database } from '../database/Database.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { DreamService } from '../dreams/DreamService.ts';
import { clearLLMCaches } from '../engines/clearLLMCaches.ts';
import { deleteChat } from '../history/storedChats.ts';
import { LongTermMemoryService } from '../memory/LongTermMemoryService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX } from '../tasks/taskIds.ts';
import { deleteAllFilesInFolder, getFolderSize } from '../utils/files.ts';
import { UserPreferences } from './UserPreferences.ts';
import { UserSettingsService } from './UserSettingsService.ts';

const CHAT_IMAGES = `${DOCUMENTS}/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`;
const USER_CHARACTERS = `${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`;

/** Names of the chats and character cards that the user has shared as files. */
const SHARED = /history\.(json|txt)$|^tavern_character_/;

/** The second one contains the folders of prompts, sessions, logs and generated images. */
const ALL_CACHES = [CHAR_EXT_LOCAL_FILE_PATH_BASE, CACHES, TEMPORARY];

/** Operations on the user's data that concern several subsystems, and the preferences. */
export class UserService extends UserPreferences {
  /** Deletes the mini-app's downloads. Doesn't change the list of enabled mini-apps. */
  static async disableApp(screen: MiniAppName): Promise<void> {
    const { VEYRA_APPS } = await import('../../models/apps/VEYRA_APPS.ts');
    const app = VEYRA_APPS.find((known) => known.screen === screen);
    await app?.onUninstall?.();
    if (app?.app_data_dirname) await phone.files.delete(`${APP_DATA_PATH}/${app.app_data_dirname}`);
  }

  /** Saves the global engine settings and clears the caches and tasks of the old ones. */
  static async saveInferenceSettings(setUp: InferenceSettings): Promise<void> {
    await UserSettingsService.saveInferenceSettings(setUp);
    await UserService.clearLLMCaches();
    await UserService.deleteAllTasks();
  }

  /** Packs all of the user's data into an archive, which the user then shares or saves. */
  static async backupData(fileName: string, progress: (text: string) => void): Promise<void> {
    const { backupData } = await import('../backup/backupData.ts');
    await backupData(fileName, progress);
  }

  static async clearChatHistory(): Promise<void> {
    const database = await Database.getInstance();
    const sessionIds = await database.getSessionIds();
    await DreamService.forgetAll();
    // Before the chats: if the page is closed in between, these are still there and can be cleared again.
    await deleteAllFilesInFolder(LLAMACPP_LOG_PATH);
    // Cached prompts contain memories.
    await UserService.clearLLMCaches();
    await Promise.all([deleteDrafts(...sessionIds), database.deleteAllChats()]);
    deviceEvents.emit(EVENT_HISTORY_CLEARED, undefined);
    await phone.store.remove(CAMPAIGN_GAME);
    await deleteAllFilesInFolder(CHAT_IMAGES);
    await deleteSharedFiles(() => false);
    console.log('All chat history cleared');
  }

  static readonly clearLLMCaches = clearLLMCaches;

  /** Keeps files that are still needed. */
  static async clearCaches(): Promise<void> {
    await UserService.clearLLMCaches();
    const isNeeded = await neededFiles();
    for (const folder of ALL_CACHES) await deleteAllFilesInFolder(folder, isNeeded);
  }

  /** Deletes generated portraits, and copies of picked and of shared files, that are no longer needed. */
  static async deleteOldPickedFiles(): Promise<void> {
    const isNeeded = await neededFiles();
    for (const folder of [PICKED_FILES, RESIZED_PICTURES, FORMER_CREATOR_PICTURES]) {
      const files = (await phone.files.exists(folder)) ? await phone.files.list(folder) : [];
      for (const file of files) if (!isNeeded(file)) await phone.files.delete(file.path);
    }
    await deleteSharedFiles(isNeeded);
  }

  /** In bytes. */
  static calculateCacheSize(): Promise<number> {
    return sizeOf(ALL_CACHES);
  }

  static calculateConversationHistorySize(): Promise<number> {
    return sizeOf([CHAT_IMAGES, SESSIONS_LOCAL_FILE_PATH_BASE]);
  }

  /** Deletes all background tasks, and the memories that were waiting for their results. */
  static async deleteAllTasks(): Promise<void> {
    await TaskMgrService.deleteAllTasks();
    await LongTermMemoryService.deleteAllEmptyMemories();
  }

  /** Deletes a user's character with all its data. Its lines in scenes are part of a story, so they stay. */
  static async deleteCharacter(rowId: number): Promise<void> {
    const database = await Database.getInstance();
    const character = await database.CHARACTERS.findUserCharacterById(rowId);
    if (!character) throw new Error(t('Character ID {{id}} not found', { id: rowId }));
    const characterId = `custom-${rowId}`;
    await deleteExpressions(characterId);
    for (const sessionId of await database.getSessionIds({ characterId })) await deleteChat(sessionId, []);
    await LongTermMemoryService.forgetAllByCharacterId(characterId);
    await TaskMgrService.removeTask(`${DREAM_PROACTIVE_RND_TOPIC_TASK_ID_PREFIX}${characterId}.json`);
    await DreamService.deleteAllScheduledNotifsForCharId(characterId);
    const unread = await database.findUnreadMessagesByCharacterId(characterId);
    await Promise.all(unread.map(({ id }) => database.deleteUnreadMessageById(id)));
    // At once: the page may be closed at any moment.
    await Promise.all([
      phone.store.remove(unsavedKey(rowId)),
      deleteDrafts(characterId),
      database.CHARACTERS.deleteUserCharacterById(rowId),
    ]);
    const { image, backgroundImage, chatBackgroundImage, chatAnimatedBackgroundImage } = character;
    await deleteUnusedPictures([image, backgroundImage, chatBackgroundImage, chatAnimatedBackgroundImage]);
  }
}

/**
 * Files are needed if they are newer than the page, as open screens may use them, or if unfinished work names them. Of a backup
 * that work comes last.
 */
async function neededFiles(): Promise<(file: FileEntry) => boolean> {
  const { keysOfUnfinishedWork } = await import('../backup/unfinishedWork.ts');
  const unfinished = Object.values(await phone.store.getMany(await keysOfUnfinishedWork())).join();
  const isRestoring = await (await Database.getInstance()).isRestoring();
  return ({ path, modified }) =>
    modified >= performance.timeOrigin || unfinished.includes(path) || (isRestoring && path.startsWith(PICKED_FILES));
}

async function deleteSharedFiles(isNeeded: (file: FileEntry) => boolean): Promise<void> {
  for (const file of await phone.files.list(TEMPORARY)) {
    if (SHARED.test(file.name) && !isNeeded(file)) await phone.files.delete(file.path);
  }
}

async function sizeOf(folders: string[]): Promise<number> {
  const sizes = await Promise.all(folders.map(getFolderSize));
  return sizes.reduce((sum, size) => sum + size, 0);
}

async function deleteExpressions(characterId: string): Promise<void> {
  const files = await phone.files.list(USER_CHARACTERS);
  const own = files.filter((file) => file.isFile && file.name.startsWith(`${characterId}-`));
  await Promise.all(own.map((file) => phone.files.delete(file.path)));
}
