import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { SD_MODELS, type SDModel } from '../../../models/SDModels.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { LateWriter } from '../../utils/LateWriter.ts';
import { sleep } from '../../utils/values.ts';
import { ImageGenService } from '../ImageGenService.ts';
import { ImageModels } from '../ImageModels.ts';
import type { SDSettings } from '../SDSettings.ts';
import { EMPTY_FORM, formOf, type PictureForm, readForm } from './PictureForm.ts';
import { saveToAlbum } from './saveToAlbum.ts';

const { SD_LAST_SELECTED_MODEL_ID, SD_SAVED_SETTINGS, SD_SELECTED_MODEL_ID } = UserSettingKey;

/** Where the prompt waits for the next visit. */
export const LAST_PROMPT = 'last_sd_prompt';

const AWAKE = 'picture';
const NO_PERMISSION =
  'You have enabled Background Inference. Please enable the appropriate permissions in your system. You can view a tutorial on how to do this in the Background Inference mini-app.';

/** What the screen lends while it shows. */
export interface StudioVisit {
  translate: (text: string) => string;
  /** The cloud wants to know who asks. */
  openCloud: () => void;
}

interface StudioState {
  /** What was stored stands here. Whatever the user changed before would take its place. */
  isReady: boolean;
  selectedId: string;
  form: PictureForm;
  prompt: string;
  /** A picture or its prompt is in the making. */
  isBusy: boolean;
  /** How far the picture is. */
  status: string;
  /** The finished one's path. */
  picture: string | null;
}

/** Pictures from the user's own words, one at a time. It outlives its screen: whoever comes back finds all of it. */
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
  readonly models = new ImageModels((text) => this.t(text));
  private visit: StudioVisit | undefined;
  private isUnseen = false;
  /** What the picture was made with, whatever is chosen by now. */
  private facts: string[] = [];
  /** Of all models, as stored: what the user changes goes out at once where the page may be gone. */
  private saved: readonly SDSettings[] = [];
  private making: AbortController | undefined;
  private readonly settingsWriter = new LateWriter();
  private readonly promptWriter = new LateWriter();

  t(text: string): string {
    return this.visit?.translate(text) ?? text;
  }

  /** Call `close` when the screen goes away. */
  async open(visit: StudioVisit): Promise<void> {
    this.visit = visit;
    try {
      await this.models.load();
      const { isReady, selectedId } = this.state.getState();
      if (!isReady || !this.isKnown(selectedId)) await this.takeUp();
      this.state.setState({ isReady: true });
    } catch (error) {
      tellError(error, visit.translate);
    }
  }

  async close(): Promise<void> {
    await Promise.all([this.settingsWriter.flush(), this.promptWriter.flush()]);
  }

  /** As the last visit ended. */
  private async takeUp(): Promise<void> {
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

  private async readForm(model: SDModel): Promise<PictureForm> {
    this.saved = await UserSettingsService.getSetting(SD_SAVED_SETTINGS);
    return formOf(await ImageGenService.getSDModelSettings(model));
  }

  private isKnown(id: string): boolean {
    return this.models.state.getState().models.some((model) => model.id === id);
  }

  /** The one with the selected id, or the first of all. */
  getSelectedModel(): SDModel | undefined {
    return selectedOf(this.models.state.getState().models, this.state.getState().selectedId);
  }

  async selectModel(model: SDModel): Promise<void> {
    // What waits belongs to the model before.
    await this.settingsWriter.flush();
    const form = await this.readForm(model);
    this.state.setState({ selectedId: model.id });
    // A model without an example leaves the user his words.
    if (model.defaultPrompt) this.changePrompt(model.defaultPrompt);
    this.changeForm(form);
    await UserSettingsService.saveSetting(SD_LAST_SELECTED_MODEL_ID, model.id).catch(console.error);
  }

  /** Another model takes the place of one that is gone for good. */
  async deleteModel(model: SDModel): Promise<void> {
    await this.models.deleteModel(model);
    if (!this.isKnown(model.id)) await this.takeUp();
  }

  changeForm(changes: Partial<PictureForm>): void {
    this.state.setState(({ form }) => ({ form: { ...form, ...changes } }));
    const { selectedId, form } = this.state.getState();
    this.settingsWriter.later(() => {
      this.saved = withSettings(this.saved, readForm(selectedId, form, 0).settings);
      return UserSettingsService.saveSetting(SD_SAVED_SETTINGS, [...this.saved]);
    });
  }

  changePrompt(prompt: string): void {
    this.state.setState({ prompt });
    this.promptWriter.later(() => phone.store.set(LAST_PROMPT, this.state.getState().prompt));
  }

  resetModelSettings(): void {
    const model = this.getSelectedModel();
    if (!model) return;
    this.changePrompt(model.defaultPrompt);
    this.changeForm(formOf(ImageGenService.getDefaultSDSettings(model)));
  }

  /** One thing at a time: a picture or its prompt. */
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
      const { selectedId, prompt } = this.state.getState();
      const model = this.models.state.getState().models.find(({ id }) => id === selectedId);
      if (!model) return tell(this.t('Error'), `Selected model ${selectedId} not found`);
      const showStatus = (status: string) => this.state.setState({ status });
      const making = new AbortController();
      this.making = making;
      this.state.setState({ picture: null });
      showStatus('Generating image...');
      phone.awake.hold(AWAKE).catch(console.warn);
      try {
        await ImageGenService.emptyCache();
        const settings = this.checkNumbers();
        const picture = await ImageGenService.generateImage(model, prompt, settings, showStatus, [], making.signal);
        this.facts = [
          `Model: ${model.name}`,
          `Prompt: ${prompt}`,
          `Negative Prompt: ${settings.negativePrompt}`,
          `Steps: ${settings.steps}`,
          `CFG: ${settings.cfg}`,
        ];
        this.state.setState({ picture });
        this.isUnseen = true;
      } catch (error) {
        if (!making.signal.aborted) await this.tellFailure(messageOf(error));
      } finally {
        phone.awake.release(AWAKE).catch(console.warn);
      }
    });
  }

  /** The picture in the making comes to nothing. */
  stop(): void {
    this.making?.abort();
  }

  /** True the first time that a picture shows. */
  isFirstLook(): boolean {
    const { isUnseen } = this;
    this.isUnseen = false;
    return isUnseen;
  }

  /** What can't be used gives way to what is, also on the screen. */
  private checkNumbers() {
    const { selectedId, form } = this.state.getState();
    const { settings, replaced } = readForm(selectedId, form, 1);
    if (Object.keys(replaced).length) this.changeForm(replaced);
    return settings;
  }

  private async tellFailure(message: string): Promise<void> {
    if (/veyra cloud/i.test(message)) {
      tell(this.t('Error'), this.t(message));
      // The alert stands before the other screen comes.
      await sleep(100);
      this.visit?.openCloud();
    } else if (message === 'MISSING_PERMISSION') {
      tell(this.t('Permission denied'), this.t(NO_PERMISSION));
    } else {
      tell(this.t('Error'), message);
    }
  }

  async saveToAlbum(): Promise<void> {
    const { picture } = this.state.getState();
    if (picture) await saveToAlbum(picture, (text) => this.t(text));
  }

  async shareImage(): Promise<void> {
    const { picture } = this.state.getState();
    if (!picture) return;
    const message = `Generated image from Veyra Stable Diffusion.\n        \n${this.facts.join('\n\n')}`;
    await phone.share
      .open({ path: `file://${picture}`, message })
      .catch((error) => tell(this.t('Error'), `Error sharing image: ${messageOf(error)}`));
  }
}

export const selectedOf = (models: readonly SDModel[], id: string) =>
  models.find((model) => model.id === id) ?? models[0];

/** There is one entry for each model, and the others stay as they are. */
function withSettings(saved: readonly SDSettings[], settings: SDSettings): readonly SDSettings[] {
  const index = saved.findIndex(({ id }) => id === settings.id);
  return index < 0 ? [...saved, settings] : saved.with(index, settings);
}

/** The app's one. */
export const studio = new PictureStudio();
