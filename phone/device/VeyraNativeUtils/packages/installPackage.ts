import { mkdir, rm } from 'node:fs/promises';
import type { Path } from '../../../ports/paths.ts';
import type { AppPaths } from '../../shared/AppPaths.ts';
import { moveInto } from '../../zip/moveInto.ts';
import { fetchAll } from './fetchAll.ts';
import type { PackageIndex } from './PackageIndex.ts';
import { removeEarlier } from './removeEarlier.ts';
import { parseRequirement } from './requirements.ts';

/**
 * Installs a package (such as "moon" or "moon==1.0") and its dependencies after all of them are downloaded. Returns a
 * report for the user.
 */
export async function installPackage(
  name: string,
  index: PackageIndex,
  appPaths: AppPaths,
  site: Path,
): Promise<string> {
  const wanted = parseRequirement(name);
  if (!wanted) throw new Error(`"${name}" is not the name of a package.`);
  const workFolder = appPaths.temporary();
  const report: string[] = [];
  try {
    await mkdir(workFolder);
    const found = await fetchAll(wanted, index, workFolder, (line) => report.push(line));
    for (const { folder, facts } of found.values()) {
      await moveInto(folder, await appPaths.real(site), appPaths.temporary());
      await removeEarlier(facts, site, appPaths);
    }
    const installed = [...found].map(([each, { version }]) => `${each}-${version}`).sort();
    return [...report, `Successfully installed ${installed.join(' ')}`].join('\n');
  } finally {
    await rm(workFolder, { recursive: true, force: true });
  }
}
