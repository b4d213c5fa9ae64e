import type { PickedFile } from '../../../../phone/ports/documents.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { DOCUMENTS, USER_CHARACTER_LOCAL_FILE_FOLDER } from '../../../config/folders.ts';
import { messageOf } from '../../utils/errors.ts';
import { type ImageReference, isFilm, requirePicture } from '../../utils/pickedImages.ts';
import type { EditorCore } from './EditorCore.ts';

/** With the id in front of it, a file's name must fit into what a file system takes. */
const LONGEST_NAME = 50;

/** The character's pictures, and the figure that moves behind its chats. */
export class EditorPictures {
  constructor(private readonly core: EditorCore) {}

  /** What is there stays until another one is chosen. */
  selectCharacterImage(): Promise<void> {
    return this.pickPicture('Error selecting character image: ', (image) => this.core.change({ image }));
  }

  selectCharacterBgImage(): Promise<void> {
    const take = (backgroundImage: ImageReference) => this.core.change({ backgroundImage });
    return this.pickPicture('Error selecting character background: ', take);
  }

  /** Chats play films, too. */
  selectCharacterChatBgImage(): Promise<void> {
    return this.pick('Error selecting character background: ', async ({ uri }) => {
      if (!isFilm(uri)) await requirePicture(uri);
      this.core.change({ chatBackgroundImage: { uri } });
    });
  }

  selectCharacterChatAnimatedBgImage(): Promise<void> {
    return this.pick('Error selecting animated background: ', async ({ name, uri }) => {
      if (!name.toLowerCase().endsWith('.riv') || !(await isAnimation(uri))) {
        return this.core.tell('Invalid File', 'Selected file is not a valid RIV file: ', uri);
      }
      const stored = freeName(name);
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
      this.core.tell('Error', failure, messageOf(error));
    }
  }
}

/** Each file of this kind begins with these letters. */
const isAnimation = async (uri: string) => new TextDecoder().decode(await phone.files.readBytes(uri, 4)) === 'RIVE';

/** Another character may use a file of the same name. Only ".riv" in lower case plays. */
function freeName(name: string): string {
  const own = [...name.slice(0, -'.riv'.length).replace(/[/\\]/g, '_')].slice(-LONGEST_NAME).join('');
  return `${crypto.randomUUID()}-${own}.riv`;
}
