import { phone } from '../../../../phone/ports/phone.ts';
import { tell } from '../../utils/alerts.ts';

const ALBUM = 'Veyra';

/** Saves a copy of the picture in the device's photo album. */
export async function saveToAlbum(picture: string): Promise<void> {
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
