/*
 * Lets the user pick a photo, has it described and keeps the text, the duration and any error in a
 * store. One run goes from the picker through the check of the extension to describeImage. isBusy
 * is set only after a photo is picked and is cleared by the local `end`, which every later path
 * calls.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import { describeImage } from '../../chat/describeImage.ts';
import { tellError, translateError } from '../../utils/alerts.ts';
import { getExtension } from '../../utils/paths.ts';

interface PictureDescriberState {
  /** The picture that `text` describes. */
  picture: string | null;
  isBusy: boolean;
  text: string;
  isError: boolean;
  /** Duration in milliseconds. */
  ms: number;
}

/** Tests the vision model with a picture of the user. */
export class PictureDescriber {
  readonly state = createStore<PictureDescriberState>(() => ({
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
    // Checked again, since another call may have started a run while the picker was open.
    if (!uri || this.state.getState().isBusy) return;
    this.state.setState({ isBusy: true, isError: false, ms: 0 });
    const start = Date.now();
    const end = (result: Partial<PictureDescriberState>) => this.state.setState({ ...result, isBusy: false });
    if (!['jpg', 'jpeg', 'png'].includes(getExtension(uri).toLowerCase())) {
      return end({ text: t('Error: Invalid image format; only JPG and PNGf images are supported.'), isError: true });
    }
    // Failure becomes a text as well, so that `end` is reached and isBusy doesn't stay true.
    const result = await describeImage(uri.replace('file://', ''), false).then(
      (text) => ({ text }),
      (error) => ({ text: `${t('Error:')} ${translateError(error)}`, isError: true }),
    );
    end({ ...result, picture: uri, ms: Date.now() - start });
  }
}
