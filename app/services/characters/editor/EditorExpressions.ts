import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import { messageOf } from '../../utils/errors.ts';
import { MOST_UNPACKED } from '../../utils/files.ts';
import { type ImageReference, isFilm, requirePicture } from '../../utils/pickedImages.ts';
import type { EditorCore } from './EditorCore.ts';

/** A picture or a short film for each mood. */
export class EditorExpressions {
  constructor(private readonly core: EditorCore) {}

  async selectCharacterExpressionImage(key: string): Promise<void> {
    const picked = await phone.images.pick({ media: 'all' }).catch((error) => {
      console.log('No picture was picked:', messageOf(error));
    });
    const uri = picked?.files[0]?.uri;
    if (!uri) return;
    try {
      if (!isFilm(uri)) await requirePicture(uri);
      this.core.changeExpressions({ [key]: { uri } });
    } catch (error) {
      this.core.tell('Error', messageOf(error));
    }
  }

  removeCharacterExpressionImage(key: string): void {
    this.core.changeExpressions({ [key]: null });
  }

  /** Each picture or film at the top of an archive shows the mood that it is named after. */
  async importExpressionsFromZip(): Promise<void> {
    try {
      const [archive, ...others] = (await phone.documents.pick({ types: ['application/zip'] })).files;
      if (!archive || others.length) return;
      // Pictures of an earlier archive stay where they are until the character is saved.
      const target = `${TEMPORARY}/extracted_expressions/${crypto.randomUUID()}`;
      const folder = await phone.zip.unzip(archive.uri, target, undefined, MOST_UNPACKED);
      const pictures = await picturesIn(folder);
      if (!Object.keys(pictures).length) throw new Error('The archive has no pictures outside its folders.');
      this.core.changeExpressions(pictures);
      this.core.tell('Success', 'Expressions imported successfully!');
    } catch (error) {
      const failure = 'Unable to import character expressions. Detailed error message: ';
      this.core.tell('Error', failure, messageOf(error));
    }
  }
}

async function picturesIn(folder: string): Promise<Record<string, ImageReference>> {
  // Computers leave files of their own in archives, whose names begin with a dot.
  const files = (await phone.files.list(folder)).filter(({ name, isFile }) => isFile && !name.startsWith('.'));
  const isShown = await Promise.all(files.map(({ path }) => isFilm(path) || phone.images.isPicture(path)));
  const pictures = files.filter((_, index) => isShown[index]);
  return Object.fromEntries(
    pictures.map(({ name, path }) => [name.replace(/\.[^.]+$/, '').toLowerCase(), { uri: `file://${path}` }]),
  );
}
