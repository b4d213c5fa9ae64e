import { readFile, rm } from 'node:fs/promises';
import type { Path } from '../../../ports/paths.ts';
import type { AppPaths } from '../../shared/AppPaths.ts';
import { plainPackageName } from './requirements.ts';

/** Removes what other versions of a package have left. `facts`: the folder "NAME-VERSION.dist-info" of the present one. */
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

/** Paths below the packages folder; those that lead elsewhere count for nothing. */
async function recorded(facts: string): Promise<string[]> {
  const record = await readFile(`${facts}/RECORD`, 'utf8').catch(() => '');
  const paths = record.split('\n').map((line) => line.replace(/,[^,]*,[^,]*$/, '').replace(/^"|"$/g, ''));
  return paths.filter((path) => path && !path.startsWith('/') && !path.split('/').includes('..'));
}
