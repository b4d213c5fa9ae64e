import type { PickedFile } from '../../../../phone/ports/documents.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import { tell } from '../../utils/alerts.ts';
import { type ImageReference, isVideo, requirePicture } from '../../utils/pickedImages.ts';
import type { EditorCore } from './EditorCore.ts';

/** File systems limit the length of names, and an id is added. */
const MAX_NAME_LENGTH = 50;

/** The character's pictures and animated background. */
export class EditorPictures {
  constructor(private readonly core: EditorCore) {}

  /** The current picture stays if the user cancels. */
  selectCharacterImage(): Promise<void> {
    return this.pickPicture('Error selecting character image: {{error}}', (image) => this.core.change({ image }));
  }

  selectCharacterBgImage(): Promise<void> {
    const take = (backgroundImage: ImageReference) => this.core.change({ backgroundImage });
    return this.pickPicture('Error selecting character background: {{error}}', take);
  }

  /** Videos are allowed here too. */
  selectCharacterChatBgImage(): Promise<void> {
    return this.pick('Error selecting character background: {{error}}', async ({ uri }) => {
      if (!isVideo(uri)) await requirePicture(uri);
      this.core.change({ chatBackgroundImage: { uri } });
    });
  }

  selectCharacterChatAnimatedBgImage(): Promise<void> {
    return this.pick('Error selecting animated background: {{error}}', async ({ name, uri }) => {
      if (!name.toLowerCase().endsWith('.riv') || !(await isAnimation(uri))) {
        return tell('Invalid File', 'Selected file is not a valid RIV file: {{file}}', { file: uri });
      }
      const stored = uniqueName(name);
      await phone.files.copy(uri, `${DOCUMENTS}/${USER_CHARACTER_LOCAL_FILE_FOLDER}/${stored}`);
      this.core.change({ chatAnimatedBackgroundImage: stored });
    });
  }

  clearCharacterImage(): void {
    this.core.change({ image: null });
  }

  clearCharacterBgImage(): void {
    this.core.change({ backgroundImage: null });
  }

  clearCharacterChatBgImage(): void {
    this.core.change({ chatBackgroundImage: null });
  }

  clearCharacterChatAnimatedBgImage(): void {
    this.core.change({ chatAnimatedBackgroundImage: null });
  }

  private pickPicture(failure: string, take: (picture: ImageReference) => void): Promise<void> {
    return this.pick(failure, async ({ uri }) => {
      await requirePicture(uri);
      take({ uri });
    });
  }

  private async pick(failure: string, take: (file: PickedFile) => unknown): Promise<void> {
    try {
      const [file] = (await phone.documents.pick()).files;
      if (file) await take(file);
    } catch (error) {
      tell('Error', failure, { error });
    }
  }
}

/** Checks the signature at the start of the file. */
const isAnimation = async (uri: string) => new TextDecoder().decode(await phone.files.readBytes(uri, 4)) === 'RIVE';

/** A unique name, because another character may have a file of the same name. The player needs ".riv" in lower case. */
function uniqueName(name: string): string {
  const own = [...name.slice(0, -'.riv'.length).replace(/[/\\]/g, '_')].slice(-MAX_NAME_LENGTH).join('');
  return `${crypto.randomUUID()}-${own}.riv`;
}
