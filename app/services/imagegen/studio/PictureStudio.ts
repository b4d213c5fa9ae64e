import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { SD_MODELS, type SDModel } from '../../../models/SDModels.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { DebouncedWriter } from '../../utils/DebouncedWriter.ts';
import { messageOf } from '../../utils/errors.ts';
import { sleep } from '../../utils/values.ts';
import { findDefaultModel } from '../findDefaultModel.ts';
import { NOBODY } from '../GenerationRequest.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { ImageModels } from '../ImageModels.ts';
import type { SDSettings } from '../SDSettings.ts';
import { EMPTY_FORM, formOf, type PictureForm, readForm } from './PictureForm.ts';
import { saveToAlbum } from './saveToAlbum.ts';

const { SD_LAST_SELECTED_MODEL_ID, SD_SAVED_SETTINGS, SD_SELECTED_MODEL_ID } = UserSettingKey;

/** Key of the stored prompt. */
export const LAST_PROMPT = 'last_sd_prompt';
/** Key of the path of the finished picture. */
const LAST_PICTURE = 'last_sd_picture';

const WAKE_LOCK = 'picture';
const NO_PERMISSION =
  'You have enabled Background Inference. Please enable the appropriate permissions in your system. You can view a tutorial on how to do this in the Background Inference mini-app.';

interface StudioState {
  /** The stored values are loaded. Earlier changes would overwrite them. */
  isReady: boolean;
  selectedId: string;
  form: PictureForm;
  prompt: string;
  /** A picture or a prompt is being generated. */
  isBusy: boolean;
  /** Progress of the picture. */
  status: string;
  /** Path of the finished picture. */
  picture: string | null;
}

/** Generates pictures from the user's prompts, one at a time. It continues while its screen is closed. */
export class PictureStudio {
  readonly state = createStore<StudioState>(() => ({
    isReady: false,
    selectedId: SD_MODELS[0]?.id ?? '',
    form: EMPTY_FORM,
    prompt: '',
    isBusy: false,
    status: '',
    picture: null,
  }));
  readonly models = new ImageModels();
  private openCloud = () => {};
  private isNewPicture = false;
  /** Settings of the finished picture, for sharing. */
  private details: string[] = [];
  /** The stored settings of all models. Kept here, so that a change can be stored without reading them first. */
  private saved: readonly SDSettings[] = [];
  private generation: AbortController | undefined;
  private readonly settingsWriter = new DebouncedWriter();
  private readonly promptWriter = new DebouncedWriter();

  /** Call `close` when the screen closes. `openCloud` opens the screen to sign in to Veyra Cloud. */
  async open(openCloud: () => void): Promise<void> {
    this.openCloud = openCloud;
    try {
      await this.models.load();
      const { isReady, selectedId } = this.state.getState();
      if (!isReady || !this.isKnown(selectedId)) await this.restore();
      else await this.followDefault();
      if (!isReady) await this.restorePicture();
      this.state.setState({ isReady: true });
    } catch (error) {
      tellError(error);
    }
  }

  async close(): Promise<void> {
    await Promise.all([this.settingsWriter.flush(), this.promptWriter.flush()]);
  }

  /** Restores model, settings and prompt of the last visit. */
  private async restore(): Promise<void> {
    await this.close();
    const [ids, prompt] = await Promise.all([
      UserSettingsService.getMultipleSettings([SD_LAST_SELECTED_MODEL_ID, SD_SELECTED_MODEL_ID]),
      phone.store.get(LAST_PROMPT),
    ]);
    const { models } = this.models.state.getState();
    const find = (wanted: string | null) => models.find(({ id }) => id === wanted);
    const model = find(ids[SD_LAST_SELECTED_MODEL_ID]) ?? find(ids[SD_SELECTED_MODEL_ID]) ?? models[0];
    if (!model) return;
    const form = await this.readForm(model);
    const { prompt: before } = this.state.getState();
    this.state.setState({ selectedId: model.id, form, prompt: prompt || model.defaultPrompt || before });
    await UserSettingsService.saveSetting(SD_LAST_SELECTED_MODEL_ID, model.id);
  }

  /** `changeDefaultModel` has taken away a model that was only taken over from there. */
  private async followDefault(): Promise<void> {
    try {
      if (!(await UserSettingsService.getSetting(SD_LAST_SELECTED_MODEL_ID))) await this.restore();
    } catch (error) {
      console.warn('The image model was not read anew:', error);
    }
  }

  /** It may not be in the album yet. */
  private async restorePicture(): Promise<void> {
    const picture = await phone.store.get(LAST_PICTURE);
    if (picture && (await phone.files.exists(picture))) this.state.setState({ picture });
  }

  private async readForm(model: SDModel): Promise<PictureForm> {
    this.saved = await UserSettingsService.getSetting(SD_SAVED_SETTINGS);
    return formOf(await ImageGenService.getSDModelSettings(model));
  }

  private isKnown(id: string): boolean {
    return this.models.state.getState().models.some((model) => model.id === id);
  }

  /** The selected model, or the first one if it was deleted. */
  getSelectedModel(): SDModel | undefined {
    return selectedOf(this.models.state.getState().models, this.state.getState().selectedId);
  }

  async selectModel(model: SDModel): Promise<void> {
    // Changes that are not stored yet belong to the previous model.
    await this.settingsWriter.flush();
    const form = await this.readForm(model);
    this.state.setState({ selectedId: model.id });
    this.offerExample(model);
    this.changeForm(form);
    await UserSettingsService.saveSetting(SD_LAST_SELECTED_MODEL_ID, model.id).catch(console.error);
  }

  /** Selects another model if this one is no longer in the list. */
  async deleteModel(model: SDModel): Promise<void> {
    await this.models.deleteModel(model);
    if (!this.isKnown(model.id)) await this.restore();
  }

  changeForm(changes: Partial<PictureForm>): void {
    this.state.setState(({ form }) => ({ form: { ...form, ...changes } }));
    const { selectedId, form } = this.state.getState();
    this.settingsWriter.schedule(() => {
      this.saved = withSettings(this.saved, readForm(selectedId, form, 0).settings);
      return UserSettingsService.saveSetting(SD_SAVED_SETTINGS, [...this.saved]);
    });
  }

  changePrompt(prompt: string): void {
    this.state.setState({ prompt });
    this.promptWriter.schedule(() => phone.store.set(LAST_PROMPT, this.state.getState().prompt));
  }

  /** Takes the place of an empty prompt or of another model's example. The user's own words stay. */
  private offerExample({ defaultPrompt }: SDModel): void {
    if (defaultPrompt && !this.hasOwnPrompt()) this.changePrompt(defaultPrompt);
  }

  /** Not empty, and not a model's example. */
  hasOwnPrompt(): boolean {
    const { prompt } = this.state.getState();
    const { models } = this.models.state.getState();
    return prompt.trim() !== '' && !models.some((model) => model.defaultPrompt === prompt);
  }

  resetModelSettings(): void {
    const model = this.getSelectedModel();
    if (!model) return;
    this.offerExample(model);
    this.changeForm(formOf(ImageGenService.getDefaultSDSettings(model)));
  }

  /** Does nothing while a picture or a prompt is being generated. */
  async whileBusy(work: () => Promise<void>): Promise<void> {
    if (this.state.getState().isBusy) return;
    this.state.setState({ isBusy: true });
    try {
      await work();
    } finally {
      this.state.setState({ isBusy: false, status: '' });
    }
  }

  generateImage(): Promise<void> {
    return this.whileBusy(async () => {
      await this.followDefault();
      const { selectedId, prompt } = this.state.getState();
      const model = this.models.state.getState().models.find(({ id }) => id === selectedId);
      if (!model) return tell('Error', 'Selected model {{id}} not found', { id: selectedId });
      const showStatus = (status: string) => this.state.setState({ status });
      const generation = new AbortController();
      this.generation = generation;
      this.state.setState({ picture: null });
      showStatus('Generating image...');
      phone.awake.hold(WAKE_LOCK).catch(console.warn);
      try {
        await ImageGenService.emptyCache();
        const settings = this.checkNumbers();
        const standard = await findDefaultModel();
        const picture = await ImageGenService.generateImage(
          standard?.id === selectedId ? standard : model,
          prompt,
          settings,
          showStatus,
          NOBODY,
          generation.signal,
        );
        this.details = [
          `Model: ${model.name}`,
          `Prompt: ${prompt}`,
          `Negative Prompt: ${settings.negativePrompt}`,
          `Steps: ${settings.steps}`,
          `CFG: ${settings.cfg}`,
        ];
        this.state.setState({ picture });
        this.isNewPicture = true;
        await phone.store.set(LAST_PICTURE, picture).catch(console.warn);
      } catch (error) {
        if (!generation.signal.aborted) await this.tellFailure(messageOf(error));
        // The user may have turned the model off now.
        await this.followDefault();
      } finally {
        phone.awake.release(WAKE_LOCK).catch(console.warn);
      }
    });
  }

  /** Cancels the current picture. */
  stop(): void {
    this.generation?.abort();
  }

  /** True when a picture is shown for the first time. */
  isFirstView(): boolean {
    const { isNewPicture } = this;
    this.isNewPicture = false;
    return isNewPicture;
  }

  /** Replaces invalid numbers, also in the form. */
  private checkNumbers() {
    const { selectedId, form } = this.state.getState();
    const { settings, replaced } = readForm(selectedId, form, 1);
    if (Object.keys(replaced).length) this.changeForm(replaced);
    return settings;
  }

  private async tellFailure(message: string): Promise<void> {
    if (/veyra cloud/i.test(message)) {
      tell('Error', message);
      // The alert must open before the next screen.
      await sleep(100);
      this.openCloud();
    } else if (message === 'MISSING_PERMISSION') {
      tell('Permission denied', NO_PERMISSION);
    } else {
      tell('Error', message);
    }
  }

  async saveToAlbum(): Promise<void> {
    const { picture } = this.state.getState();
    if (picture) await saveToAlbum(picture);
  }

  async shareImage(): Promise<void> {
    const { picture } = this.state.getState();
    if (!picture) return;
    const message = `Generated image from Veyra Stable Diffusion.\n        \n${this.details.join('\n\n')}`;
    await phone.share
      .open({ path: `file://${picture}`, message })
      .catch((error) => tell('Error', 'Error sharing image: {{error}}', { error }));
  }
}

export const selectedOf = (models: readonly SDModel[], id: string) =>
  models.find((model) => model.id === id) ?? models[0];

/** Adds or replaces the settings of one model. */
function withSettings(saved: readonly SDSettings[], settings: SDSettings): readonly SDSettings[] {
  const index = saved.findIndex(({ id }) => id === settings.id);
  return index < 0 ? [...saved, settings] : saved.with(index, settings);
}

/** Shared by the whole app. */
export const studio = new PictureStudio();
