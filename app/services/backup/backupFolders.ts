import {
  APP_DATA_PATH,
  DOCUMENTS,
  LIVE2D_APP_DATA_PATH,
  LTM_PATH,
  PICKED_FILES,
  REFERENCES_APP_PATH,
  TEMPORARY,
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
  USER_LOCAL_FILE_FOLDER,
} from '../../config/folders.ts';

export const DATABASE_FILE = 'database.json';

/** Here a backup is prepared. */
export const STAGING = `${TEMPORARY}/backup`;

export const PICKED_ARCHIVE = `${TEMPORARY}/backup.zip`;
export const UNZIPPED = `${TEMPORARY}/backup_unzipped`;

/** An unpacked backup while it is restored. It isn't among the caches, which the user may clear. */
export const PENDING_RESTORE = `${DOCUMENTS}/restored-backup`;

/** In that folder: keys of unfinished work from before the restore. */
export const FORMER_WORK = 'former-work.json';

interface Folder {
  name: string;
  path: string;
  /** Shown while it is restored. */
  restoring: string;
}

/** Folders with the user's files only. */
export const OWN_FOLDERS: Folder[] = [
  { name: 'users', path: `${DOCUMENTS}/${USER_LOCAL_FILE_FOLDER}`, restoring: 'Restoring profile images...' },
  {
    name: 'user-characters',
    path: `${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}`,
    restoring: 'Restoring user character images...',
  },
  {
    name: 'user-chat-images',
    path: `${DOCUMENTS}/${USER_CHAT_IMAGE_LOCAL_FILE_FOLDER}`,
    restoring: 'Restoring user chat images...',
  },
  {
    name: 'user-roleplay-scenes',
    path: `${DOCUMENTS}/user-roleplay-scenes`,
    restoring: 'Restoring roleplay scenes...',
  },
  { name: 'wallpaper', path: `${APP_DATA_PATH}/wallpaper`, restoring: 'Restoring wallpaper...' },
];

/** Has a folder for each model. Models that the backup lacks stay. */
export const LIVE2D: Folder = { name: 'live2d', path: LIVE2D_APP_DATA_PATH, restoring: 'Restoring Live2D models' };

/** Pictures of characters that aren't saved yet. Each has a folder, and only those of the backup are in it. */
export const PICKED: Folder = {
  name: 'picked',
  path: PICKED_FILES,
  restoring: 'Restoring user character images...',
};

/** Folders with files of the user and downloaded ones. */
export const SHARED_FOLDERS: (Folder & { ending: string; backingUp: string })[] = [
  {
    name: 'agents',
    path: `${APP_DATA_PATH}/agents`,
    ending: '.json',
    backingUp: 'Backing up agents',
    restoring: 'Restoring agents files',
  },
  {
    name: 'long-term-memory',
    path: LTM_PATH,
    ending: '.vvdb',
    backingUp: 'Backing up long term memory',
    restoring: 'Restoring long-term memory files',
  },
  {
    name: 'references',
    path: REFERENCES_APP_PATH,
    ending: '',
    backingUp: 'Backing up references',
    restoring: 'Restoring references files',
  },
];
