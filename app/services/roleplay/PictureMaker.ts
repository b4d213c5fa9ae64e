/*
 * Gets a new picture for a scene, either picked by the user or painted from the scene's
 * description, stores it and puts its address into the editor's state. Both ways end in `take`,
 * which remembers the stored path in `fresh`. `keep` removes paths from that set once the scene
 * refers to them, and `tidy` deletes the rest, so `keep` has to come before `tidy` for pictures
 * that should survive.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import { ImageGenService } from '../imagegen/ImageGenService.ts';
import { paintForForm } from '../imagegen/paintForForm.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { requirePicture } from '../utils/pickedImages.ts';
import type { SceneEditor } from './SceneEditor.ts';
import { pictureAddress, type ScenePicture, storePicture } from './scenePictures.ts';
import { depicted } from './sceneSummary.ts';

type Changed = Exclude<ScenePicture, 'backgroundImage'>;

/** The scene's pictures: picked by the user, or painted from its description. */
export class PictureMaker {
  /** Files that came in here and may not be saved. */
  private readonly fresh = new Set<string>();

  constructor(private readonly editor: SceneEditor) {}

  async select(picture: Changed): Promise<void> {
    // A rejected pick is only logged and leaves `picked` undefined, so it ends like a pick without
    // files: nothing changes.
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => {
      console.error('No picture was picked:', messageOf(error));
    });
    const uri = picked?.files[0]?.uri;
    if (!uri) return;
    try {
      await requirePicture(uri);
      await this.take(uri, picture);
    } catch (error) {
      tellError(error, (text) => this.editor.t(text));
    }
  }

  async generate(picture: Changed): Promise<void> {
    const { editor } = this;
    const { description, imageModel } = editor.state.getState();
    // Tested before the description, so that a tap during other work doesn't raise the alert
    // below.
    if (editor.state.getState().isBusy || !imageModel) return;
    if (!description) {
      tell(editor.t('Error'), editor.t('Please write a scene description first.'));
      return;
    }
    await editor.whileBusy(async () => {
      const phrases = await ImageGenService.extractSDPrompt(description);
      const path = await paintForForm({
        model: imageModel,
        prompt: picture === 'image' ? `icon,${phrases}` : phrases,
        characters: depicted(editor.state.getState()),
        onStatus: (imageStatus) => editor.state.setState({ imageStatus }),
        signal: editor.closing.signal,
      });
      await this.take(`file://${path}`, picture);
      // `take` reads from this file, so it can go only after `take` has finished.
      await phone.files.delete(path);
    });
  }

  /** The scene is stored with these. */
  keep(paths: (string | null)[]): void {
    for (const path of paths) if (path) this.fresh.delete(path);
  }

  /** Nobody will ask for the others. */
  async tidy(): Promise<void> {
    // Copied and emptied before the first await, so an overlapping call doesn't delete the same
    // files again.
    const paths = [...this.fresh];
    this.fresh.clear();
    await Promise.all(paths.map((path) => phone.files.delete(`${DOCUMENTS}/${path}`))).catch(console.error);
  }

  /** At once: where it lies now others tidy up. */
  private async take(address: string, picture: Changed): Promise<void> {
    const path = await storePicture(address, picture);
    if (!path) return;
    this.fresh.add(path);
    // The screen closed while the file was being stored, so the picture is deleted instead of
    // shown.
    if (this.editor.closing.signal.aborted) await this.tidy();
    else this.editor.state.setState({ [picture]: pictureAddress(path) });
  }
}
