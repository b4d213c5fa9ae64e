import { phone } from '../../../../phone/ports/phone.ts';
import { tell } from '../../utils/alerts.ts';

const ALBUM = 'Veyra';

const saving = new Map<string, Promise<void>>();

/** Saves a copy of the picture in the device's photo album. A double press saves it once. */
export function saveToAlbum(picture: string): Promise<void> {
  const running = saving.get(picture) ?? save(picture).finally(() => saving.delete(picture));
  saving.set(picture, running);
  return running;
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
