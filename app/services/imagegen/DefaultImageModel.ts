/*
 * Manages the default image model for the settings and keeps the shown choice in step with the
 * stored one. Selecting a model changes the setting directly. Imported archives and web UI servers
 * first become entries in the saved list, are then selected, and finally the state is read again
 * from storage. Errors in these steps are shown to the user instead of being thrown.
 */
import { createStore } from 'zustand/vanilla';
import type { PickedFile } from '../../../phone/ports/documents.ts';
import { isPlainFileName } from '../../../phone/ports/paths.ts';
import { phone } from '../../../phone/ports/phone.ts';
import { t } from '../../i18n/translation.ts';
import { SDBaseType, type SDModel } from '../../models/SDModels.ts';
import { trimKey } from '../chat/replies/apiKey.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { shownAddress } from '../utils/paths.ts';
import { changeDefaultModel } from './findDefaultModel.ts';
import { ImageGenService } from './ImageGenService.ts';
import { ONLY_FOR_PHONES } from './ImageModels.ts';
import { importModelArchive } from './importModelArchive.ts';
import { completeWebUiAddress } from './webUiRequest.ts';

const { SD_SAVED_MODELS, SD_SELECTED_MODEL_ID } = UserSettingKey;

const NEEDS_UPDATE =
  'Your Stable Diffusion mini-app in Veyra needs an update before you can import safetensors! Please update it by going to your mini-apps area.';
const NO_CONVERTER =
  'Safetensors files can only be converted on phones. Import the model as a zip of ONNX files, which runs on a computer.';

/** The values that the user enters for the server of a web UI. */
export type WebUiSetting = Required<Pick<SDModel, 'name' | 'apiEndpoint' | 'apiKey' | 'apiModelName'>>;

/** For the settings: chooses, imports and stores the image model for characters without their own. */
export class DefaultImageModel {
  /**
   * `chosen` is null if no model is selected or the stored id isn't in the list. `importing` is
   * the status text while an archive is imported, otherwise null.
   */
  readonly state = createStore<{ chosen: SDModel | null; importing: string | null }>(() => ({
    chosen: null,
    importing: null,
  }));

  async load(): Promise<void> {
    try {
      const [models, id] = await Promise.all([
        ImageGenService.getAllSDModels(),
        UserSettingsService.getSetting(SD_SELECTED_MODEL_ID),
      ]);
      this.state.setState({ chosen: models.find((model) => model.id === id) ?? null });
    } catch (error) {
      tellError(error);
    }
  }

  /**
   * The choice is shown at once, before it is stored. Null turns the default model off.
   */
  async selectSDModel(chosen: SDModel | null): Promise<void> {
    this.state.setState({ chosen });
    try {
      await changeDefaultModel(chosen?.id ?? null);
    } catch (error) {
      tellError(error);
    }
  }

  /** Whether models can be imported. If not, the user is told why. */
  async canImport(): Promise<boolean> {
    const isReady = await ImageGenService.isCvtBaseDownloaded();
    if (!isReady) tell('Needs update', NEEDS_UPDATE);
    return isReady;
  }

  async pickLocalSDModel(): Promise<void> {
    const { files } = await phone.documents.pick({ types: ['.safetensors', '.zip'], copy: false });
    const [file] = files;
    // No file was chosen, so there is nothing to report.
    if (!file) return;
    // If the name doesn't match, the empty array leaves `ending` undefined. Capitals are accepted:
    // "Model.ZIP" gives "ZIP", which is why the comparison below uses lower case.
    const [, ending] = /\.(safetensors|zip)$/i.exec(file.name) ?? [];
    if (!ending) {
      const found = `Name: ${file.name}, URI: ${file.uri}`;
      return tell('Invalid File', 'Selected file is not a valid Safetensor or QNN.zip model: {{found}}', { found });
    }
    // Checked before gigabytes are copied.
    if (ending.toLowerCase() === 'safetensors')
      return tell('Error', 'Error selecting model: {{reason}}', { reason: t(NO_CONVERTER) });
    await this.importZip(file);
  }

  private async importZip(file: PickedFile): Promise<void> {
    const showStatus = (importing: string | null) => this.state.setState({ importing });
    showStatus(t('Importing and extracting QNN zip file...'));
    try {
      // A plain file name serves as the id, so importing "my.zip" again replaces its entry instead
      // of adding a second one. Other names get a random id, because the id also tells the import
      // where the model belongs.
      const id = isPlainFileName(file.name) ? file.name : `${crypto.randomUUID()}.zip`;
      const { size, runsHere } = await importModelArchive(file, id, (percent) =>
        showStatus(`${t('Extracting progress: ')}${percent}%`),
      );
      // The archive's content decides the type. The id and size come from the import, as the
      // templates lack them.
      await this.add({ ...(runsHere ? onnxModel(file.name) : qnnModel(file.name)), id, size });
      // Comes after adding: the model stays stored and selected even if it can't run on this
      // device.
      if (!runsHere) tell('Warning', ONLY_FOR_PHONES);
    } catch (error) {
      tell('Error', 'Error selecting model: {{error}}', { error });
    } finally {
      // Also runs after a failure, otherwise the status would stay on the screen.
      showStatus(null);
    }
  }

  /** Updates a stored model, or adds a new one. */
  async saveSDWebUIAPISetting(id: string, setting: WebUiSetting): Promise<void> {
    // Completed first, because the stored endpoint and the description both use the result.
    const apiEndpoint = completeWebUiAddress(setting.apiEndpoint);
    const entered = {
      ...setting,
      apiEndpoint,
      apiKey: trimKey(setting.apiKey),
      description: t('Stable Diffusion model connected to a WebUI API: {{address}}', {
        address: shownAddress(apiEndpoint),
      }),
    };
    try {
      const saved = await UserSettingsService.getSetting(SD_SAVED_MODELS);
      // Starting from the stored model keeps values that the form doesn't offer, such as steps and
      // CFG. The entered values are spread last and win.
      const before = saved.find((model) => model.id === id) ?? newWebUi(id);
      await this.add({ ...before, ...entered });
    } catch (error) {
      tellError(error);
    }
  }

  /** Adds or replaces a model, and selects it. */
  private async add(model: SDModel): Promise<void> {
    const saved = await UserSettingsService.getSetting(SD_SAVED_MODELS);
    const index = saved.findIndex(({ id }) => id === model.id);
    // An unknown id is appended, and a known one is replaced at its old position. Both ways create
    // a new array and leave the one that was read unchanged.
    await UserSettingsService.saveSetting(SD_SAVED_MODELS, index < 0 ? [...saved, model] : saved.with(index, model));
    // The list is saved before the id is selected, so the setting never names a model that has yet
    // to be stored.
    await changeDefaultModel(model.id);
    await this.load();
  }
}

/**
 * Common template for both kinds of archive: "ONNX" gives the creator "ONNX Zip" and the tag
 * "onnx". The type leaves out id and size, so the caller has to supply them.
 */
const imported = (name: string, type: SDBaseType, kind: string): Omit<SDModel, 'id' | 'size'> => ({
  type,
  apiEndpoint: '',
  creator: `${kind} Zip`,
  defaultCFG: 5,
  defaultSteps: 20,
  defaultNegativePrompt: '',
  defaultPrompt: '',
  name,
  description: t('Imported {{kind}} zip model: {{name}}', { kind, name }),
  originalUrl: '',
  tags: ['sd1.5', kind.toLowerCase()],
  platform: 'android',
});
const qnnModel = (name: string) => imported(name, SDBaseType.SD_QNN, 'QNN');
const onnxModel = (name: string) => imported(name, SDBaseType.SD1_5, 'ONNX');

/**
 * Defaults for a server entered for the first time. The omitted fields come from the form.
 */
const newWebUi = (id: string): Omit<SDModel, 'name' | 'apiEndpoint' | 'description'> => ({
  id,
  creator: 'SD Web UI',
  defaultCFG: 7,
  defaultNegativePrompt: '',
  defaultPrompt: '',
  type: SDBaseType.SD_WEBUI,
  tags: ['api', 'webui'],
  defaultSteps: 20,
  downloadUrl: '',
  originalUrl: '',
  size: 0,
});
