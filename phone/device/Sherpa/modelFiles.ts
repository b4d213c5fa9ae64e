import { relative } from 'node:path';
import type { Path } from '../../ports/paths.ts';
import type { AppPaths } from '../shared/AppPaths.ts';

/**
 * Where the library's processes work, and how files are named from there. On Windows it can't open a path with letters
 * such as "ë", which users' names bring in.
 */
export interface ModelFiles {
  folder: string;
  find(path: Path): Promise<string>;
}

export async function modelFiles(appPaths: AppPaths): Promise<ModelFiles> {
  const folder = await appPaths.real('/documents');
  return { folder, find: async (path) => relative(folder, await appPaths.realFile(path)) };
}
