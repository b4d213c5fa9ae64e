import type { FileEntry } from '../../../phone/ports/files.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { messageOf } from './errors.ts';

/** Bytes of all members of an archive that a user picks: a small one may fill any disk. */
export const MOST_UNPACKED = 1 << 30;

/** Bytes of all files below a folder. */
export async function getFolderSize(path: string): Promise<number> {
  try {
    return await phone.files.folderSize(path);
  } catch (error) {
    console.error('Failed to get folder size:', error);
    throw error;
  }
}

/** The folders stay, and files that are `kept`. */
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

/** Copies a folder with all below it; what is there already stays or is replaced. */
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
    throw new Error(`Failed to check or create destination folder ${target}: ${messageOf(error)}`);
  };
  const found = await phone.files.stat(target).catch((error) => (isMissing(error) ? undefined : failed(error)));
  if (found?.isFile) throw new Error(`Destination path already exists and is a file: ${target}. Cannot copy folder.`);
  if (!found) await phone.files.makeFolder(target).catch(failed);
}

/** Paths of all files below a folder whose names end so. */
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
