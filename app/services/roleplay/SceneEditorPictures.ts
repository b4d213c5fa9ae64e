/*
 * Supplies the scene editor with pictures that the user picks or that are generated from the
 * description. Both ways pass through `setPicture`, which stores the file, records its path as
 * unsaved and shows it in the editor's state. After a save the editor calls `markAsSaved`, and on
 * closing `deleteUnsaved`, which deletes the paths still recorded. Generating runs inside the
 * editor's `whileBusy` and ends when the editor's `closing` signal is aborted.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { DOCUMENTS } from '../../config/folders.ts';
import type { SDModel } from '../../models/SDModels.ts';
import { findFormModel, generateForForm } from '../imagegen/generateForForm.ts';
import { ImageGenService } from '../imagegen/ImageGenService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { discardPicked, requirePicture } from '../utils/pickedImages.ts';
import type { SceneEditor } from './SceneEditor.ts';
import { pictureAddress, type ScenePicture, storePicture } from './scenePictures.ts';
import { describedCharacters } from './sceneSummary.ts';

/**
 * `backgroundImage` can't be changed in the form; `SceneEditor.store` takes it over from the scene
 * that was opened.
 */
type Changed = Exclude<ScenePicture, 'backgroundImage'>;

/** The scene's pictures. The user picks them, or they are generated from the description. */
export class SceneEditorPictures {
  /** New files that are not saved with the scene yet. */
  private readonly unsavedFiles = new Set<string>();

  constructor(private readonly editor: SceneEditor) {}

  async select(picture: Changed): Promise<void> {
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => {
      console.error('No picture was picked:', messageOf(error));
    });
    const uri = picked?.files[0]?.uri;
    if (!uri) return;
    try {
      await requirePicture(uri);
      await this.setPicture(uri, picture);
    } catch (error) {
      tellError(error);
    } finally {
      // Runs after success and failure alike, so the picked file doesn't stay behind when it is
      // refused. A failure here is only logged, as the picture may already be set.
      await discardPicked(uri).catch(console.warn);
    }
  }

  async generate(picture: Changed): Promise<void> {
    const { editor } = this;
    const { description, imageModel } = editor.state.getState();
    if (editor.state.getState().isBusy || !imageModel) return;
    if (!description) {
      tell('Error', 'Please write a scene description first.');
      return;
    }
    await editor.whileBusy(async () => {
      // Uses the description from the start of the call, even if the user edits it meanwhile. The
      // characters are read from the state after this step.
      const phrases = await ImageGenService.extractSDPrompt(description);
      const path = await generateForForm({
        readModel: () => this.readModel(),
        prompt: picture === 'image' ? `icon,${phrases}` : phrases,
        shown: { characters: describedCharacters(editor.state.getState()), others: [], story: description },
        onStatus: (imageStatus) => editor.state.setState({ imageStatus }),
        signal: editor.closing.signal,
      });
      await this.setPicture(`file://${path}`, picture);
      await phone.files.delete(path);
    });
  }

  private async readModel(): Promise<SDModel> {
    const { state } = this.editor;
    // Starts from the model in the state and writes the result back, so the form shows the model
    // that is really used. If the search fails, the state stays as it was and `whileBusy` handles
    // the error.
    const imageModel = await findFormModel(state.getState().imageModel);
    state.setState({ imageModel });
    return imageModel;
  }

  /** Called when the scene has been saved with these pictures. */
  markAsSaved(paths: (string | null)[]): void {
    for (const path of paths) if (path) this.unsavedFiles.delete(path);
  }

  /** Deletes the new files that were not saved. */
  async deleteUnsaved(): Promise<void> {
    // Emptied before waiting, so files that `setPicture` adds in the meantime aren't lost from the
    // set.
    const paths = [...this.unsavedFiles];
    this.unsavedFiles.clear();
    await Promise.all(paths.map((path) => phone.files.delete(`${DOCUMENTS}/${path}`))).catch(console.error);
  }

  /** Copied at once, because picked files are deleted later. */
  private async setPicture(address: string, picture: Changed): Promise<void> {
    const path = await storePicture(address, picture);
    if (!path) return;
    this.unsavedFiles.add(path);
    // `close` may have run `deleteUnsaved` while this file was still being stored. The late file
    // is then deleted here, since nothing else would do it.
    if (this.editor.closing.signal.aborted) await this.deleteUnsaved();
    else this.editor.state.setState({ [picture]: pictureAddress(path) });
  }
}
