import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { CACHES } from '../../../config/folders.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { lastPart } from '../../utils/paths.ts';
import { requirePicture } from '../../utils/pickedImages.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { UpscalerType } from '../SDSettings.ts';
import { saveToAlbum } from './saveToAlbum.ts';

const FOLDER = `${CACHES}/enlarged`;

interface UpscalingState {
  type: UpscalerType;
  /** Number of pictures in progress, and the progress of the current one from 0 to 1. */
  running: number;
  share: number;
  /** Address of the finished picture. */
  picture: string | null;
}

const START: UpscalingState = { type: UpscalerType.REALSR, running: 0, share: 0, picture: null };

/** Upscales the user's photos. It continues while its screen is closed. */
export class Upscaling {
  readonly state = createStore<UpscalingState>(() => START);

  close(): void {
    if (!this.state.getState().running) this.state.setState(START);
  }

  async upscaleImage(): Promise<void> {
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => tellError(error));
    const [file] = picked?.files ?? [];
    if (!file) return;
    this.state.setState(({ running }) => ({ running: running + 1, share: 0 }));
    try {
      await requirePicture(file.uri);
      const onProgress = (share: number) => this.state.setState({ share });
      const path = await ImageGenService.upscaleImage(file.uri, this.state.getState().type, onProgress);
      // The same path means that the upscaler isn't installed. The user has been told.
      if (path !== file.uri) await this.keep(path);
    } catch (error) {
      tell('Error', 'Failed to upscale image: {{error}}', { error });
    } finally {
      this.state.setState(({ running }) => ({ running: running - 1 }));
    }
  }

  /** Moves the picture out of the cache, which is emptied before the next picture is generated. */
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
    if (picture) await saveToAlbum(picture);
  }
}

/** Shared by the whole app. */
export const upscaling = new Upscaling();
