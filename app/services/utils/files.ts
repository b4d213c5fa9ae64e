import type { FileEntry } from '../../../phone/ports/files.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { translateError } from './alerts.ts';
import { messageOf } from './errors.ts';

/** Limit for unpacking an archive that the user has picked: a small archive can fill the whole disk. */
export const MAX_UNPACKED_BYTES = 1 << 30;

/** Size in bytes of all files in a folder and its subfolders. */
export async function getFolderSize(path: string): Promise<number> {
  try {
    return await phone.files.folderSize(path);
  } catch (error) {
    console.error('Failed to get folder size:', error);
    throw error;
  }
}

/** Keeps the folders, and the files for which `kept` is true. */
export async function deleteAllFilesInFolder(
  path: string,
  kept: (file: FileEntry) => boolean = () => false,
): Promise<void> {
  const entries = await phone.files.list(path);
  await Promise.all(
    entries.map(async (entry) => {
      if (entry.isFolder) await deleteAllFilesInFolder(entry.path, kept);
      else if (!kept(entry)) await phone.files.delete(entry.path);
    }),
  );
}

/** Copies a folder and everything in it. Other files in the target stay. */
export async function copyFolder(source: string, target: string): Promise<void> {
  try {
    const entries = await listSource(source);
    await prepareTarget(target);
    for (const { name, path, isFolder } of entries) {
      if (isFolder) await copyFolder(path, `${target}/${name}`);
      else await phone.files.copy(path, `${target}/${name}`);
    }
    console.log('Successfully copied folder from', source, 'to', target);
  } catch (error) {
    console.error(`Failed to copy folder from ${source} to ${target}: ${messageOf(error)}`);
    throw error;
  }
}

async function listSource(source: string): Promise<FileEntry[]> {
  const { isFolder } = await phone.files.stat(source).catch((error) => {
    if (isMissing(error)) throw new Error(`Source folder does not exist: ${source}`);
    throw new Error(`Failed to stat source folder ${source}: ${messageOf(error)}`);
  });
  if (!isFolder) throw new Error(`Source path is not a directory: ${source}`);
  return phone.files.list(source);
}

async function prepareTarget(target: string): Promise<void> {
  const failed = (error: unknown) => {
    throw new Error(
      t('Failed to check or create destination folder {{folder}}: {{error}}', {
        folder: target,
        error: translateError(error),
      }),
    );
  };
  const found = await phone.files.stat(target).catch((error) => (isMissing(error) ? undefined : failed(error)));
  if (found?.isFile) throw new Error(`Destination path already exists and is a file: ${target}. Cannot copy folder.`);
  if (!found) await phone.files.makeFolder(target).catch(failed);
}

/** Paths of all files in a folder and its subfolders whose names end with `ending`. */
export async function findInFolderFileNameEndsWith(folder: string, ending: string): Promise<string[]> {
  try {
    if ((await phone.files.stat(folder)).isFolder) return await findBelow(folder, ending);
    console.warn('findInFolderFileNameEndsWith: Path is not a directory:', folder);
    return [];
  } catch (error) {
    console.error(`findInFolderFileNameEndsWith: An error occurred while searching in ${folder}: ${messageOf(error)}`);
    throw error;
  }
}

async function findBelow(folder: string, ending: string): Promise<string[]> {
  const found: string[] = [];
  for (const entry of await phone.files.list(folder)) {
    if (entry.isFolder) found.push(...(await findBelow(entry.path, ending)));
    else if (entry.name.endsWith(ending)) found.push(entry.path);
  }
  return found;
}

function isMissing(error: unknown): boolean {
  return messageOf(error).includes('does not exist');
}
