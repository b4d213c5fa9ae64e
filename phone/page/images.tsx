/*
 * Gets pictures and videos from the browser's file picker or a camera and hands them on as
 * uploaded files. Both `pick` and `take` end in `receive`, which crops first when asked and
 * uploads afterwards, so a picture dropped while cropping is never uploaded.
 */
import type { Alerts } from '../ports/alerts.ts';
import type { Files } from '../ports/files.ts';
import { CAMERA_MISSING, type Images } from '../ports/images.ts';
import { ask } from './dialogs/overlay.tsx';
import { CANCELLED } from './documents.tsx';
import { chooseFiles } from './fileInput.ts';
import { overridePort } from './overridePort.ts';
import { uploadAll } from './upload.tsx';

const ACCEPT = { photos: 'image/*', all: 'image/*,video/*' };

export function createImages(device: Images, files: Files, alerts: Alerts): Images {
  const receive = async (chosen: File[], crop = false) => {
    const files = crop ? await cropAll(chosen) : chosen;
    return files.length ? { cancelled: false, files: await uploadAll(files) } : CANCELLED;
  };
  return overridePort(device, {
    pick: async ({ media, crop, multiple }) =>
      receive(await chooseFiles(alerts, { accept: ACCEPT[media], multiple }), crop),
    async take({ media, crop }) {
      const stream = isPhone() ? undefined : await openCamera();
      // There is no stream on a phone, or when the camera couldn't be opened.
      if (!stream) return receive(await chooseFiles(alerts, { accept: ACCEPT[media], camera: true }), crop);
      const { Camera } = await import('./dialogs/Camera.tsx');
      const photo = await ask<File | null>((answer) => <Camera stream={stream} onTake={answer} />);
      // The camera stays on until its tracks are stopped, so this also has to happen when the
      // dialog gave null.
      for (const track of stream.getTracks()) track.stop();
      return receive(photo ? [photo] : [], crop);
    },
    async isPicture(source) {
      const picture = new Image();
      // Not `decode`: it waits as long as the page is out of sight.
      const isShown = new Promise<boolean>((resolve) => {
        // Both handlers are in place before `src` starts the loading, so neither event can be
        // missed.
        picture.onload = () => resolve(true);
        picture.onerror = () => resolve(false);
      });
      picture.src = await files.url(source);
      return isShown;
    },
  });
}

/** Phones open their own camera from a file input. */
const isPhone = () => matchMedia('(pointer: coarse)').matches;

/** Undefined when the camera can't be opened: the user then chooses a picture file. */
const openCamera = () =>
  navigator.mediaDevices?.getUserMedia({ video: { width: { ideal: 1920 } } }).catch((error: DOMException) => {
    // Having no camera at all is an error for the caller. Other failures, such as a refused
    // permission, lead to the file input.
    if (error.name === 'NotFoundError') throw new Error(CAMERA_MISSING);
    return undefined;
  });

/** Videos stay as they are; a closed crop drops its picture. */
async function cropAll(files: File[]): Promise<File[]> {
  const { Crop } = await import('./dialogs/Crop.tsx');
  const cropped: File[] = [];
  // One after another, so that a single crop dialog is open at a time.
  for (const file of files) {
    // A picture that the browser can't decode passes uncropped, like a video.
    const picture = file.type.startsWith('image/') ? await createImageBitmap(file).catch(() => undefined) : undefined;
    const result = picture
      ? await ask<File | null>((answer) => <Crop file={file} picture={picture} onDone={answer} />)
      : file;
    if (result) cropped.push(result);
  }
  return cropped;
}
