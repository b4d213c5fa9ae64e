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
  isRunning: boolean;
  /** From 0 to 1. */
  progress: number;
  /** Address of the last finished picture. */
  picture: string | null;
}

/** Upscales the user's photos, one at a time. It continues while its screen is closed. */
export class Upscaling {
  readonly state = createStore<UpscalingState>(() => ({
    type: UpscalerType.REALSR,
    isRunning: false,
    progress: 0,
    picture: null,
  }));
  private run = new AbortController();

  /** A new photo ends the run before it. */
  async upscaleImage(): Promise<void> {
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => tellError(error));
    const [file] = picked?.files ?? [];
    if (!file) return;
    this.stop();
    this.run = new AbortController();
    const { signal } = this.run;
    this.state.setState({ isRunning: true, progress: 0 });
    try {
      await requirePicture(file.uri);
      const onProgress = (progress: number) => !signal.aborted && this.state.setState({ progress });
      const path = await ImageGenService.upscaleImage(file.uri, this.state.getState().type, onProgress, signal);
      signal.throwIfAborted();
      // The same path means that the upscaler isn't installed. The user has been told.
      if (path !== file.uri) await this.keep(path);
    } catch (error) {
      if (!signal.aborted) tell('Error', 'Failed to upscale image: {{error}}', { error });
    }
    if (!signal.aborted) this.state.setState({ isRunning: false });
  }

  stop(): void {
    this.run.abort();
    this.state.setState({ isRunning: false });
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
