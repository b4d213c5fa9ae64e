import { relative } from 'node:path';
import type { Path } from '../../ports/paths.ts';
import type { AppPaths } from '../shared/AppPaths.ts';

/**
 * The working folder of the library's processes, and file names relative to it. On Windows, the library can't open
 * absolute paths with letters such as "ë", which occur in user names.
 */
export interface ModelFiles {
  folder: string;
  find(path: Path): Promise<string>;
}

export async function modelFiles(appPaths: AppPaths): Promise<ModelFiles> {
  const folder = await appPaths.real('/documents');
  return { folder, find: async (path) => relative(folder, await appPaths.realFile(path)) };
}
