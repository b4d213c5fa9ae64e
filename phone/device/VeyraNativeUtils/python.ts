import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { inTurn } from '../../ports/inTurn.ts';
import type { VeyraNativeUtilsPageSide } from '../../ports/pageSide.ts';
import type { VeyraNativeUtils } from '../../ports/VeyraNativeUtils.ts';
import type { DeviceContext } from '../context.ts';
import { pack } from '../zip/pack.ts';
import { installPackage } from './packages/installPackage.ts';
import { PackageIndex } from './packages/PackageIndex.ts';

const SITE = '/documents/app-data/python/site-packages';
const PUBLIC_INDEX = 'https://pypi.org/simple';

export function createPython({
  config,
  ownPorts,
  appPaths,
}: DeviceContext): Pick<VeyraNativeUtils & VeyraNativeUtilsPageSide, 'installPipPackage' | 'pythonPackages'> {
  const address = config.services.PYTHON_INDEX_URL || PUBLIC_INDEX;

  return {
    async pythonPackages(knownVersion) {
      const site = await appPaths.real(SITE);
      const version = await versionOf(site);
      if (!version || version === knownVersion) return { version, zip: null };
      const archive = appPaths.temporary();
      try {
        await pack({ '': site }, archive, archive, undefined, false);
        return { version, zip: await readFile(archive) };
      } finally {
        await rm(archive, { force: true });
      }
    },
    // One installation at a time, because they write to the same folder.
    installPipPackage: (name, signal) =>
      inTurn(SITE, () => installPackage(name, new PackageIndex(address, ownPorts, signal), appPaths, SITE)),
  };
}

/** Changes whenever a package is installed or deleted. */
async function versionOf(site: string): Promise<string> {
  const names = await readdir(site).catch(() => []);
  const entries = names.sort().map(async (name) => `${name} ${(await stat(join(site, name))).mtimeMs}`);
  return (await Promise.all(entries)).join('\n');
}
