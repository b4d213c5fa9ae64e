import { phone } from '../../../../phone/ports/phone.ts';
import { tell } from '../../utils/alerts.ts';

const ALBUM = 'Veyra';

let saving: Promise<void> | undefined;

/** Saves a copy of the picture in the device's photo album. A double press saves only one. */
export function saveToAlbum(picture: string): Promise<void> {
  saving ??= save(picture).finally(() => {
    saving = undefined;
  });
  return saving;
}

async function save(picture: string): Promise<void> {
  try {
    if (!(await phone.permissions.request('mediaLibrary'))) {
      throw new Error('Permission to access media library was denied');
    }
    await phone.images.saveToAlbum(picture, ALBUM);
    tell('Success', 'Image saved to album: {{album}}', { album: ALBUM });
  } catch (error) {
    tell('Error', 'Failed to save image: {{picture}}; Error: {{error}}', { picture, error });
  }
}
