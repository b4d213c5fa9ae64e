/*
 * Answers the app's requests for files with the browser's means, and turns files the device has
 * saved into downloads. A pick that wants copies goes through the browser's own picker and uploads
 * the choice. One that doesn't lets the user choose among the device's folders and asks the device
 * to link the paths. Either way an empty choice becomes `CANCELLED`.
 */
import type { Alerts } from '../ports/alerts.ts';
import type { Documents, Picked } from '../ports/documents.ts';
import type { Files } from '../ports/files.ts';
import type { DocumentsPageSide } from '../ports/pageSide.ts';
import { ask } from './dialogs/overlay.tsx';
import { download } from './download.ts';
import { chooseFiles } from './fileInput.ts';
import { overridePort } from './overridePort.ts';
import { uploadAll } from './upload.tsx';

export const CANCELLED: Picked = { cancelled: true, files: [] };

export function createDocuments(device: Documents & DocumentsPageSide, files: Files, alerts: Alerts): Documents {
  device.on('saved', async ({ name, uri }) => download(await files.url(uri), name));

  return overridePort(device, {
    async pick({ types = [], multiple = false, copy = true } = {}): Promise<Picked> {
      if (!copy) {
        const { FileChooser } = await import('./dialogs/FileChooser.tsx');
        const list = (path?: string) => device.folders(path, types);
        const paths = await ask<string[]>((answer) => (
          <FileChooser multiple={multiple} list={list} onChoose={answer} />
        ));
        return paths.length ? { cancelled: false, files: await Promise.all(paths.map(device.linked)) } : CANCELLED;
      }
      const accept = types.includes('*/*') ? '' : types.join(',');
      const chosen = await chooseFiles(alerts, { accept, multiple });
      return chosen.length ? { cancelled: false, files: await uploadAll(chosen) } : CANCELLED;
    },
  });
}
