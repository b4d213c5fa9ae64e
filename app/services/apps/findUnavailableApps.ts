import type { MiniAppDefinition, MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { isArchiveAvailable } from '../downloads/downloadSources.ts';

/** Those whose data nobody offers: they can't be added yet. */
export async function findUnavailableApps(apps: readonly MiniAppDefinition[]): Promise<MiniAppName[]> {
  const names = apps.map(async ({ screen, additional_download_filename: archive }) =>
    archive === undefined || (await isArchiveAvailable(archive)) ? [] : [screen],
  );
  return (await Promise.all(names)).flat();
}
