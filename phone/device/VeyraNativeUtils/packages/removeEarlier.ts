import { readFile, rm } from 'node:fs/promises';
import type { Path } from '../../../ports/paths.ts';
import type { AppPaths } from '../../shared/AppPaths.ts';
import { plainPackageName } from './requirements.ts';

/**
 * Removes the files of other versions of a package. `facts` is the metadata folder of the current version
 * ("NAME-VERSION.dist-info").
 */
export async function removeEarlier(facts: string, site: Path, appPaths: AppPaths): Promise<void> {
  const folder = await appPaths.real(site);
  const earlier = (await appPaths.sortedNames(folder)).filter(
    (name) => name.endsWith('.dist-info') && name !== facts && packageOf(name) === packageOf(facts),
  );
  if (!earlier.length) return;
  const present = new Set(await recorded(`${folder}/${facts}`));
  for (const name of earlier) {
    for (const file of await recorded(`${folder}/${name}`)) {
      if (!present.has(file)) await rm(await appPaths.realBelowRoot(`${site}/${file}`), { force: true });
    }
    await rm(`${folder}/${name}`, { recursive: true });
  }
}

const packageOf = (facts: string) => plainPackageName(facts.split('-')[0] ?? '');

/** The files that a package has installed. Ignores paths outside the packages folder. */
async function recorded(facts: string): Promise<string[]> {
  const record = await readFile(`${facts}/RECORD`, 'utf8').catch(() => '');
  const paths = record.split('\n').map((line) => line.replace(/,[^,]*,[^,]*$/, '').replace(/^"|"$/g, ''));
  return paths.filter((path) => path && !path.startsWith('/') && !path.split('/').includes('..'));
}
