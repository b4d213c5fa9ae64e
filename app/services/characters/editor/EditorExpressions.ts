import { phone } from '../../../../phone/ports/phone.ts';
import { TEMPORARY } from '../../../config/folders.ts';
import { messageOf } from '../../utils/errors.ts';
import type { ImageReference } from '../../utils/pickedImages.ts';
import { isFilm } from '../expressionImages.ts';
import type { EditorCore } from './EditorCore.ts';

/** A picture or a short film for each mood. */
export class EditorExpressions {
  constructor(private readonly core: EditorCore) {}

  async selectCharacterExpressionImage(key: string): Promise<void> {
    try {
      const [picked] = (await phone.images.pick({ media: 'all' })).files;
      if (picked) this.core.changeExpressions({ [key]: { uri: picked.uri } });
    } catch (error) {
      console.log('No picture was picked:', messageOf(error));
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
      const folder = await phone.zip.unzip(archive.uri, `${TEMPORARY}/extracted_expressions/${crypto.randomUUID()}`);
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
    pictures.map(({ name, path }) => [name.replace(/\.[^.]+$/, ''), { uri: `file://${path}` }]),
  );
}
