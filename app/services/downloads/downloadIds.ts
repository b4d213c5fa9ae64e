import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';

/** Followed by the screen name of a mini-app. */
export const DLMGR_PREFIX_APPS = 'DLMGR_APPS_';

/** Followed by the id of an image model. */
export const DLMGR_PREFIX_SD = 'DLMGR_SD_';

/** The mini-app to which a download belongs. */
export function appOfTask(id: string): MiniAppDefinition | undefined {
  return id.startsWith(DLMGR_PREFIX_APPS) ? findApp(id.slice(DLMGR_PREFIX_APPS.length)) : undefined;
}

/** The name of the archive that a task downloads. */
export function archiveOfTask(id: string): string | undefined {
  if (id.startsWith(DLMGR_PREFIX_SD)) return `sd/${id.slice(DLMGR_PREFIX_SD.length)}`;
  return appOfTask(id)?.additional_download_filename;
}
