import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { MAX_UNPACKED_BYTES } from '../../utils/files.ts';
import { type ImageReference, isVideo, requirePicture } from '../../utils/pickedImages.ts';
import { isShownFor } from '../expressionImages.ts';
import type { EditorCore } from './EditorCore.ts';

/** The pictures or short videos for the emotions. */
export class EditorExpressions {
  constructor(private readonly core: EditorCore) {}

  async selectCharacterExpressionImage(key: string): Promise<void> {
    const picked = await phone.images.pick({ media: 'all' }).catch((error) => {
      console.log('No picture was picked:', messageOf(error));
    });
    const uri = picked?.files[0]?.uri;
    if (!uri) return;
    try {
      if (!isVideo(uri)) await requirePicture(uri);
      this.core.changeExpressions({ [key]: { uri } });
    } catch (error) {
      tellError(error);
    }
  }

  /** Also removes what would be shown instead, such as "joy-1" for "joy". */
  removeCharacterExpressionImage(key: string): void {
    const keys = Object.keys(this.core.state.getState().expressions).filter((other) => isShownFor(key, other));
    this.core.changeExpressions({ ...Object.fromEntries(keys.map((other) => [other, null])), [key]: null });
  }

  /** Imports the pictures and videos at the top level of an archive. Their file names are the emotions. */
  async importExpressionsFromZip(): Promise<void> {
    try {
      const [archive, ...others] = (await phone.documents.pick({ types: ['application/zip'] })).files;
      if (!archive || others.length) return;
      // A new folder each time: pictures of an earlier archive are still needed until the character is saved.
      const target = `${TEMPORARY}/extracted_expressions/${crypto.randomUUID()}`;
      const folder = await phone.zip.unzip(archive.uri, target, undefined, MAX_UNPACKED_BYTES);
      const pictures = await picturesIn(folder);
      if (!Object.keys(pictures).length) throw new Error('The archive has no pictures outside its folders.');
      this.core.changeExpressions(pictures);
      tell('Success', 'Expressions imported successfully!');
    } catch (error) {
      tell('Error', 'Unable to import character expressions. Detailed error message: {{error}}', { error });
    }
  }
}

async function picturesIn(folder: string): Promise<Record<string, ImageReference>> {
  // Names that start with a dot belong to hidden system files.
  const files = (await phone.files.list(folder)).filter(({ name, isFile }) => isFile && !name.startsWith('.'));
  const isShown = await Promise.all(files.map(({ path }) => isVideo(path) || phone.images.isPicture(path)));
  const pictures = files.filter((_, index) => isShown[index]);
  return Object.fromEntries(
    pictures.map(({ name, path }) => [name.replace(/\.[^.]+$/, '').toLowerCase(), { uri: `file://${path}` }]),
  );
}
