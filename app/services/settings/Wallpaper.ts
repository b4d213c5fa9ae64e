import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import { requirePicture } from '../utils/pickedImages.ts';
import { findWallpaper, WALLPAPER_FOLDER } from './findWallpaper.ts';

interface WallpaperState {
  isLoaded: boolean;
  /** A "file://" address. */
  wallpaper: string | null;
}

/** The background of all chats. Changes are stored at once. */
export class Wallpaper {
  readonly state = createStore<WallpaperState>(() => ({ isLoaded: false, wallpaper: null }));

  async load(): Promise<void> {
    try {
      this.state.setState({ wallpaper: (await findWallpaper()) ?? null });
    } catch (error) {
      tell('Error', 'Error reading path: {{path}}. Error: {{error}}', { path: WALLPAPER_FOLDER, error });
    }
    this.state.setState({ isLoaded: true });
  }

  /** The old picture is deleted after the new one is stored. */
  async selectCharacterBgImage(): Promise<void> {
    const { wallpaper: before } = this.state.getState();
    try {
      const { files } = await phone.images.pick({ media: 'photos' });
      const uri = files[0]?.uri;
      if (!uri) return;
      await requirePicture(uri);
      this.state.setState({ wallpaper: uri });
      const path = `${WALLPAPER_FOLDER}/${getFilenameWithExtFromPath(uri)}`;
      await phone.files.makeFolder(WALLPAPER_FOLDER);
      await phone.files.copy(uri, path);
      const others = (await phone.files.list(WALLPAPER_FOLDER)).filter((file) => file.path !== path);
      await Promise.all(others.map((file) => phone.files.delete(file.path)));
    } catch (error) {
      this.state.setState({ wallpaper: before });
      tellError(error);
    }
  }

  /** Characters show their own backgrounds again. */
  async removeWallpaper(): Promise<void> {
    try {
      const files = await phone.files.list(WALLPAPER_FOLDER);
      await Promise.all(files.map((file) => phone.files.delete(file.path)));
      this.state.setState({ wallpaper: null });
    } catch (error) {
      tellError(error);
    }
  }
}
