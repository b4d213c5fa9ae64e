import { mkdir, rm } from 'node:fs/promises';
import type { Path } from '../../../ports/places.ts';
import type { Places } from '../../shared/places.ts';
import { moveInto } from '../../zip/moveInto.ts';
import { fetchAll } from './fetchAll.ts';
import type { PackageIndex } from './PackageIndex.ts';
import { removeEarlier } from './removeEarlier.ts';
import { plainPackageName } from './requirements.ts';

/** Installs a package and whatever it needs, once all of it has arrived. Gives a report for the user. */
export async function installPackage(name: string, index: PackageIndex, places: Places, site: Path): Promise<string> {
  if (!/^[a-z0-9]([a-z0-9._-]*[a-z0-9])?$/i.test(name)) throw new Error(`"${name}" is not the name of a package.`);
  const workFolder = places.growing();
  const report: string[] = [];
  try {
    await mkdir(workFolder);
    const found = await fetchAll(plainPackageName(name), index, workFolder, (line) => report.push(line));
    for (const { folder, facts } of found.values()) {
      await moveInto(folder, await places.real(site), places.growing());
      await removeEarlier(facts, site, places);
    }
    const installed = [...found].map(([each, { version }]) => `${each}-${version}`).sort();
    return [...report, `Successfully installed ${installed.join(' ')}`].join('\n');
  } finally {
    await rm(workFolder, { recursive: true, force: true });
  }
}
