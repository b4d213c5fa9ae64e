/*
 * Runs one picked photo through describeImage and publishes the outcome in a store for the screen.
 * choosePicture does the whole run: it picks, marks the state as busy, checks the extension, then
 * stores either the description or the error message with the time taken. Calls during a run
 * return without effect.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { describeImage } from '../../chat/describeImage.ts';
import { tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { getExtension } from '../../utils/paths.ts';

interface PictureReaderState {
  /** The one that `text` is about. */
  picture: string | null;
  isBusy: boolean;
  text: string;
  isError: boolean;
  /** How long it took. */
  ms: number;
}

/** Tries out the model that puts pictures into words. */
export class PictureReader {
  readonly state = createStore<PictureReaderState>(() => ({
    picture: null,
    isBusy: false,
    text: '',
    isError: false,
    ms: 0,
  }));

  async choosePicture(): Promise<void> {
    if (this.state.getState().isBusy) return;
    const picked = await phone.images.pick({ media: 'photos' }).catch((error) => tellError(error));
    const uri = picked?.files[0]?.uri;
    // Nothing is marked as busy while the user picks, so two calls can get this far. The second
    // one to return stops here.
    if (!uri || this.state.getState().isBusy) return;
    this.state.setState({ isBusy: true, isError: false, ms: 0 });
    // Measured from here, so the time spent choosing doesn't count.
    const start = Date.now();
    const end = (result: Partial<PictureReaderState>) => this.state.setState({ ...result, isBusy: false });
    if (!['jpg', 'jpeg', 'png'].includes(getExtension(uri).toLowerCase())) {
      return end({ text: 'Error: Invalid image format; only JPG and PNGf images are supported.', isError: true });
    }
    // Handling both outcomes here keeps the promise from rejecting, which would leave isBusy true
    // for good.
    const result = await describeImage(uri.replace('file://', ''), false).then(
      (text) => ({ text }),
      (error) => ({ text: `Error: ${messageOf(error)}`, isError: true }),
    );
    end({ ...result, picture: uri, ms: Date.now() - start });
  }
}
