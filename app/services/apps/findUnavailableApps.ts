import { VEYRA_API_URL } from '../../config/services.ts';
import type { MiniAppDefinition, MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { isArchiveAvailable } from '../downloads/downloadSources.ts';

const NEED_VENDOR: readonly MiniAppName[] = ['HoroscopesScreen', 'PersonalityHubScreen', 'VeyraCloudScreen'];

/** It is nothing without an outside service, and there is no address of that one. */
export const lacksService = ({ screen }: MiniAppDefinition) => !VEYRA_API_URL && NEED_VENDOR.includes(screen);

/** Those whose data nobody offers: they can't be added yet. */
export async function findUnavailableApps(apps: readonly MiniAppDefinition[]): Promise<MiniAppName[]> {
  const names = apps.map(async ({ screen, additional_download_filename: archive }) =>
    archive === undefined || (await isArchiveAvailable(archive)) ? [] : [screen],
  );
  return (await Promise.all(names)).flat();
}
