import {
  APP_DATA_PATH,
  DOCUMENTS,
  LIVE2D_APP_DATA_PATH,
  LTM_PATH,
  REFERENCES_APP_PATH,
  TEMPORARY,
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
  USER_LOCAL_FILE_FOLDER,
} from '../../config/folders.ts';

export const DATABASE_FILE = 'database.json';
export const ARCHIVE_NAME = /^backup_\d+\.veyradata$/;

/** What an archive is put together from. */
export const STAGING = `${TEMPORARY}/backup`;

export const PICKED_ARCHIVE = `${TEMPORARY}/backup.zip`;
export const UNZIPPED = `${TEMPORARY}/backup_unzipped`;

/** Where an unpacked backup waits to take its place: clearing the caches doesn't reach it. */
export const WAITING = `${DOCUMENTS}/restored-backup`;

interface Folder {
  name: string;
  path: string;
  /** Shown while it comes back. */
  restoring: string;
}

/** All that lies in them is the user's. */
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

/** One folder for each model: those that a backup doesn't know stay. */
export const LIVE2D: Folder = { name: 'live2d', path: LIVE2D_APP_DATA_PATH, restoring: 'Restoring Live2D models' };

/** Here the user's files lie beside downloaded ones. */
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
