import { VEYRA_API_URL } from '../../config/services.ts';
import type { MiniAppDefinition, MiniAppName } from '../../models/apps/MiniAppDefinition.ts';
import { isArchiveAvailable } from '../downloads/downloadSources.ts';

const NEED_SERVER: readonly MiniAppName[] = ['HoroscopesScreen', 'PersonalityHubScreen', 'VeyraCloudScreen'];

/** The mini-app needs a server whose address isn't configured. */
export const lacksService = ({ screen }: MiniAppDefinition) => !VEYRA_API_URL && NEED_SERVER.includes(screen);

/** The mini-apps that can't be installed yet, because their data isn't available. */
export async function findUnavailableApps(apps: readonly MiniAppDefinition[]): Promise<MiniAppName[]> {
  const names = apps.map(async ({ screen, additional_download_filename: archive }) =>
    archive === undefined || (await isArchiveAvailable(archive)) ? [] : [screen],
  );
  return (await Promise.all(names)).flat();
}
