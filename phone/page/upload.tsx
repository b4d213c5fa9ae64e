/*
 * Copies picked files to the phone one after another and returns the copies in the same order.
 * Progress of a request flows through `onProgress` into the shared `text`, which the overlay shows
 * once it is open. The first failure ends the loop: later files aren't sent and the caller gets
 * the error instead of a list.
 */
import { t } from '../../design/translation.ts';
import type { PickedFile } from '../ports/documents.ts';
import { NO_ANSWER } from '../ports/PendingCalls.ts';
import { token } from './deviceToken.ts';
import { Busy } from './dialogs/Busy.tsx';
import { type Overlay, overlay } from './dialogs/overlay.tsx';

/** Small uploads finish earlier and show no progress. */
const BUSY_AFTER_MS = 400;

/** Sends what the user picked to the phone; gives the phone's own copies. */
export async function uploadAll(files: File[]): Promise<PickedFile[]> {
  let busy: Overlay | undefined;
  let text = t('Copying…');
  const timer = setTimeout(() => {
    busy = overlay(<Busy text={text} />);
  }, BUSY_AFTER_MS);
  try {
    const picked: PickedFile[] = [];
    for (const file of files) {
      const copy = await upload(file, (fraction) => {
        // Rounded down, so 0.996 shows 99 and 100 appears only when all is sent.
        text = t('Copying {{file}} ({{percent}} %)', { file: file.name, percent: Math.floor(fraction * 100) });
        busy?.update(<Busy text={text} />);
      });
      picked.push(copy);
    }
    return picked;
  } finally {
    // Without this, a quick upload would open the overlay after its end, with nothing left to
    // close it.
    clearTimeout(timer);
    busy?.close();
  }
}

/** Uses XMLHttpRequest, because `fetch` reports no upload progress. */
function upload(file: File, onProgress: (fraction: number) => void): Promise<PickedFile> {
  return new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open('POST', `/upload?name=${encodeURIComponent(file.name)}`);
    request.setRequestHeader('x-veyra-token', token());
    request.responseType = 'json';
    request.upload.onprogress = ({ loaded, total }) => onProgress(loaded / total);
    // Also runs for error statuses, hence the check.
    request.onload = () => {
      if (request.status === 200) resolve(request.response as PickedFile);
      else reject(new Error(request.response?.message ?? `${file.name} could not be copied.`));
    };
    request.onerror = () => reject(new Error(NO_ANSWER));
    request.send(file);
  });
}
