import { phone } from '../../../../phone/ports/phone.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';

const ALBUM = 'Veyra';

/** A copy of the picture, where the phone's other apps see it. */
export async function saveToAlbum(picture: string, t: (text: string) => string): Promise<void> {
  try {
    if (!(await phone.permissions.request('mediaLibrary'))) {
      throw new Error('Permission to access media library was denied');
    }
    await phone.images.saveToAlbum(picture, ALBUM);
    tell(t('Success'), t(`Image saved to album: ${ALBUM}`));
  } catch (error) {
    tell('Error', `Failed to save image: ${picture}; Error: ${messageOf(error)}`);
  }
}
