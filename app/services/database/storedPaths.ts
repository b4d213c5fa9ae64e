import {
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
  USER_LOCAL_FILE_FOLDER,
} from '../../config/folders.ts';

/** A record from a backup, which may be damaged or malicious. */
export type GivenRecord = Record<string, unknown>;

/** Folders of pictures, below the documents. Files that a row names may be deleted with it. */
const PICTURE_FOLDERS = [
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
  'user-roleplay-scenes',
  'app-data/live2d',
];

const PATHS: Record<string, Record<string, (path: string, row: GivenRecord) => string | null>> = {
  UserCharacterV2: {
    image: picture,
    backgroundImage: picture,
    chatBackgroundImage: picture,
    chatAnimatedBackgroundImage: fileName,
  },
  RoleplayScene: { image: picture, backgroundImage: picture, chatBackgroundImage: picture },
  ChatHistory: { imgPath: fileName },
  // The column can't be NULL. No file has this name.
  ReferenceDocuments: { relativePath: (path, { id }) => fileName(path) ?? `missing-${id}` },
};

/** Removes paths that lead out of the app's folders. */
export function withoutForeignPaths(key: string, row: GivenRecord): GivenRecord {
  let kept = row;
  for (const [field, check] of Object.entries(PATHS[key] ?? {})) {
    const path = row[field];
    if (path !== null && path !== undefined) kept = { ...kept, [field]: check(String(path), row) };
  }
  return kept;
}

/** "none" and names of built-in animations are kept: they aren't paths. */
function picture(path: string): string | null {
  if (path === '' || path === 'none' || path.startsWith('rive-')) return path;
  const isInside = PICTURE_FOLDERS.some((folder) => path.startsWith(`${folder}/`) && path.length > folder.length + 1);
  return isInside && !path.split('/').includes('..') ? path : null;
}

function fileName(path: string): string | null {
  return /[/\\\0]/.test(path) || ['', '.', '..'].includes(path) ? null : path;
}
