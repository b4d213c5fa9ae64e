import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { CACHES } from '../../../config/folders.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { lastPart } from '../../utils/paths.ts';
import { requirePicture } from '../../utils/pickedImages.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { UpscalerType } from '../SDSettings.ts';
import { saveToAlbum } from './saveToAlbum.ts';

const FOLDER = `${CACHES}/enlarged`;

interface UpscalingState {
  type: UpscalerType;
  /** How many pictures are being enlarged, and how much of the one at work is done. */
  running: number;
  share: number;
  /** The enlarged one's address. */
  picture: string | null;
}

const START: UpscalingState = { type: UpscalerType.REALSR, running: 0, share: 0, picture: null };

/** The user's photos, four times as wide and high. What runs when the user leaves is there when he comes back. */
export class Upscaling {
  readonly state = createStore<UpscalingState>(() => START);
  private t = (text: string) => text;

  open(translate: (text: string) => string): void {
    this.t = translate;
  }

  close(): void {
    if (!this.state.getState().running) this.state.setState(START);
  }

  async upscaleImage(): Promise<void> {
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => tellError(error, this.t));
    const [file] = picked?.files ?? [];
    if (!file) return;
    this.state.setState(({ running }) => ({ running: running + 1, share: 0 }));
    try {
      await requirePicture(file.uri);
      const onProgress = (share: number) => this.state.setState({ share });
      const path = await ImageGenService.upscaleImage(file.uri, this.state.getState().type, onProgress);
      // Without the upscaler's files it is the same one: an alert has said so.
      if (path !== file.uri) await this.keep(path);
    } catch (error) {
      tell(this.t('Error'), `Failed to upscale image: ${messageOf(error)}`);
    } finally {
      this.state.setState(({ running }) => ({ running: running - 1 }));
    }
  }

  /** Where it was made, the next picture from words would sweep it away. */
  private async keep(path: string): Promise<void> {
    const picture = `${FOLDER}/${lastPart(path)}`;
    await phone.files.makeFolder(FOLDER);
    await phone.files.move(path, picture);
    this.state.setState({ picture: `file://${picture}` });
    const others = (await phone.files.list(FOLDER)).filter((file) => file.path !== picture);
    for (const { path: old } of others) await phone.files.delete(old);
  }

  async saveToAlbum(): Promise<void> {
    const { picture } = this.state.getState();
    if (picture) await saveToAlbum(picture, this.t);
  }
}

/** The app's one. */
export const upscaling = new Upscaling();
