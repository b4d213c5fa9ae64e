import { createStore } from 'zustand/vanilla';
import type { PickedFile } from '../../../phone/ports/documents.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { trimKey } from '../chat/replies/apiKey.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { isPlainFileName } from '../utils/paths.ts';
import { ImageGenService } from './ImageGenService.ts';
import { FOR_PHONES } from './ImageModels.ts';
import { unpackPicked } from './unpackPicked.ts';

const { SD_SAVED_MODELS, SD_SELECTED_MODEL_ID } = UserSettingKey;

const NEEDS_UPDATE =
  'Your Stable Diffusion mini-app in Veyra needs an update before you can import safetensors! Please update it by going to your mini-apps area.';
const NO_CONVERTER =
  'Safetensors files can only be converted on phones. Import the model as a zip of ONNX files, which runs on a computer.';

/** What the user says of a web UI's server. */
export type WebUiSetting = Required<Pick<SDModel, 'name' | 'apiEndpoint' | 'apiKey' | 'apiModelName'>>;

/** The model that draws for every character without one of its own. `t` translates. */
export class DefaultImageModel {
  readonly state = createStore<{ chosen: SDModel | null; importing: string | null }>(() => ({
    chosen: null,
    importing: null,
  }));

  constructor(private readonly t: (text: string) => string) {}

  async load(): Promise<void> {
    try {
      const [models, id] = await Promise.all([
        ImageGenService.getAllSDModels(),
        UserSettingsService.getSetting(SD_SELECTED_MODEL_ID),
      ]);
      this.state.setState({ chosen: models.find((model) => model.id === id) ?? null });
    } catch (error) {
      tellError(error, this.t);
    }
  }

  async selectSDModel(chosen: SDModel | null): Promise<void> {
    this.state.setState({ chosen });
    await UserSettingsService.saveSetting(SD_SELECTED_MODEL_ID, chosen?.id).catch((error) => tellError(error, this.t));
  }

  /** Whether models can be brought along at all. */
  async canImport(): Promise<boolean> {
    const isReady = await ImageGenService.isCvtBaseDownloaded();
    if (!isReady) tell(this.t('Needs update'), this.t(NEEDS_UPDATE));
    return isReady;
  }

  async pickLocalSDModel(): Promise<void> {
    const { t } = this;
    const { files } = await phone.documents.pick({ types: ['.safetensors', '.zip'], copy: false });
    const [file] = files;
    if (!file) return;
    const [, ending] = /\.(safetensors|zip)$/i.exec(file.name) ?? [];
    if (!ending) {
      const found = `Name: ${file.name}, URI: ${file.uri}`;
      return tell(t('Invalid File'), `Selected file is not a valid Safetensor or QNN.zip model: ${found}`);
    }
    // Said before gigabytes are copied for nothing.
    if (ending.toLowerCase() === 'safetensors') return tell(t('Error'), `Error selecting model: ${t(NO_CONVERTER)}`);
    await this.importZip(file);
  }

  private async importZip(file: PickedFile): Promise<void> {
    const { t } = this;
    const say = (importing: string | null) => this.state.setState({ importing });
    say(t('Importing and extracting QNN zip file...'));
    try {
      const id = isPlainFileName(file.name) ? file.name : `${crypto.randomUUID()}.zip`;
      const { size, runsHere } = await unpackPicked(file, id, (percent) =>
        say(`${t('Extracting progress: ')}${percent}%`),
      );
      await this.add({ ...(runsHere ? ofOnnxFiles(file.name) : ofQnnFiles(file.name)), id, size });
      if (!runsHere) tell(t('Warning'), t(FOR_PHONES));
    } catch (error) {
      tell(t('Error'), `Error selecting model: ${messageOf(error)}`);
    } finally {
      say(null);
    }
  }

  /** A stored one keeps the rest of its record. */
  async saveSDWebUIAPISetting(id: string, setting: WebUiSetting): Promise<void> {
    const entered = { ...setting, apiKey: trimKey(setting.apiKey) };
    try {
      const saved = await UserSettingsService.getSetting(SD_SAVED_MODELS);
      const before = saved.find((model) => model.id === id) ?? newWebUi(id, setting.apiEndpoint);
      await this.add({ ...before, ...entered });
    } catch (error) {
      tellError(error, this.t);
    }
  }

  /** Takes the place of an earlier one with its id, and is chosen at once. */
  private async add(model: SDModel): Promise<void> {
    const saved = await UserSettingsService.getSetting(SD_SAVED_MODELS);
    const index = saved.findIndex(({ id }) => id === model.id);
    await UserSettingsService.saveSetting(SD_SAVED_MODELS, index < 0 ? [...saved, model] : saved.with(index, model));
    await UserSettingsService.saveSetting(SD_SELECTED_MODEL_ID, model.id);
    await this.load();
  }
}

const imported = (name: string, type: SDBaseType, kind: string): Omit<SDModel, 'id' | 'size'> => ({
  type,
  apiEndpoint: '',
  creator: `${kind} Zip`,
  defaultCFG: 5,
  defaultSteps: 20,
  defaultNegativePrompt: '',
  defaultPrompt: '',
  name,
  description: `Imported ${kind} zip model: ${name}`,
  originalUrl: '',
  tags: ['sd1.5', kind.toLowerCase()],
  platform: 'android',
});
const ofQnnFiles = (name: string) => imported(name, SDBaseType.SD_QNN, 'QNN');
const ofOnnxFiles = (name: string) => imported(name, SDBaseType.SD1_5, 'ONNX');

const newWebUi = (id: string, apiEndpoint: string): SDModel => ({
  id,
  name: '',
  apiEndpoint,
  creator: 'SD Web UI',
  defaultCFG: 7,
  defaultNegativePrompt: '',
  defaultPrompt: '',
  type: SDBaseType.SD_WEBUI,
  tags: ['api', 'webui'],
  defaultSteps: 20,
  description: `Stable Diffusion model connected to a WebUI API: ${apiEndpoint}`,
  downloadUrl: '',
  originalUrl: '',
  size: 0,
});
