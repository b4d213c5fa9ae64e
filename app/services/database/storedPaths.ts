import {
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
  USER_LOCAL_FILE_FOLDER,
} from '../../config/folders.ts';
import type { DumpedRow } from './dumpedTables.ts';

/** Below the documents, where pictures of characters and scenes lie. What a row names may be deleted with it. */
const PICTURE_FOLDERS = [
  USER_CHARACTER_LOCAL_FILE_FOLDER,
  USER_LOCAL_FILE_FOLDER,
  USER_CHAT_IMAGE_LOCAL_FILE_FOLDER,
  'user-roleplay-scenes',
  'app-data/live2d',
];

const PATHS: Record<string, Record<string, (path: string, row: DumpedRow) => string | null>> = {
  UserCharacterV2: {
    image: picture,
    backgroundImage: picture,
    chatBackgroundImage: picture,
    chatAnimatedBackgroundImage: fileName,
  },
  RoleplayScene: { image: picture, backgroundImage: picture, chatBackgroundImage: picture },
  ChatHistory: { imgPath: fileName },
  // It can't do without a name: this one stands for no file.
  ReferenceDocuments: { relativePath: (path, { id }) => fileName(path) ?? `missing-${id}` },
};

/** A row of an archive whose paths lead out of the app's folders comes without them. */
export function withoutForeignPaths(key: string, row: DumpedRow): DumpedRow {
  let kept = row;
  for (const [field, check] of Object.entries(PATHS[key] ?? {})) {
    const path = row[field];
    if (path !== null && path !== undefined) kept = { ...kept, [field]: check(String(path), row) };
  }
  return kept;
}

/** "none" and the names of built-in animations are no paths. */
function picture(path: string): string | null {
  if (path === '' || path === 'none' || path.startsWith('rive-')) return path;
  const isInside = PICTURE_FOLDERS.some((folder) => path.startsWith(`${folder}/`) && path.length > folder.length + 1);
  return isInside && !path.split('/').includes('..') ? path : null;
}

function fileName(path: string): string | null {
  return /[/\\\0]/.test(path) || ['', '.', '..'].includes(path) ? null : path;
}
