import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { APP_DATA_PATH, MODEL_LOCAL_FILE_PATH_BASE } from '../../config/folders.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { MiniAppDefinition } from '../../models/apps/MiniAppDefinition.ts';
import { findUnavailableApps } from '../apps/findUnavailableApps.ts';
import { DownloadManagerService } from '../downloads/DownloadManagerService.ts';
import { type DownloadProgress, isComplete } from '../downloads/DownloadProgress.ts';
import { checkFile, modelFile } from '../downloads/downloadSources.ts';
import { listDownloads, resumeDownload, startDownload } from '../downloads/downloadTasks.ts';
import { CharacterSelectionScreenLayout, UserPreferences } from '../settings/UserPreferences.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { ask, tell } from '../utils/alerts.ts';
import { DebouncedWriter } from '../utils/DebouncedWriter.ts';
import { getTotalMemoryGB } from '../utils/hardware.ts';
import { formatBytes } from '../utils/numbers.ts';
import { getFilenameWithExtFromPath } from '../utils/paths.ts';
import { type FirstRunState, getTotalDownloadSize } from './FirstRunState.ts';
import { LAST_SELECTED } from './lastSelected.ts';
import { HIGH_RAM_USE_CASE_MODELS, USE_CASES, type UseCase, UseCaseId } from './USE_CASES.ts';

const COMPLETE: DownloadProgress = { downloadedPercentage: 100, installing: false };

/** The next screen after a use case was started. */
export type FirstScreen =
  | { screen: 'WelcomeScreen'; params: { qaContext?: string } }
  | { screen: 'CharacterSelectionScreen' | 'InferenceSettingsScreen'; params?: undefined };

const isNewlyComplete = (before: DownloadProgress | undefined, now: DownloadProgress) =>
  isComplete(now) && !isComplete(before);

/** The first run: the user chooses a use case, and its model and mini-apps are downloaded. */
export class FirstRun {
  readonly state = createStore<FirstRunState>(() => ({
    memory: 8,
    useCases: [],
    selected: UseCaseId.BASIC,
    models: {},
    apps: {},
    unavailable: [],
    hasCloud: VEYRA_API_URL !== '',
    isStarting: false,
  }));
  private readonly selectionWriter = new DebouncedWriter();

  private readonly setModel = (link: string, progress: DownloadProgress) =>
    this.state.setState(({ models, useCases, lastInstalled }) => {
      const name = useCases.find(({ model }) => model.modelDownloadLink === link)?.model.modelName;
      return {
        models: { ...models, [link]: progress },
        lastInstalled: isNewlyComplete(models[link], progress) ? name : lastInstalled,
      };
    });
  private readonly setApp = ({ screen, name }: MiniAppDefinition, progress: DownloadProgress) =>
    this.state.setState(({ apps, lastInstalled }) => ({
      apps: { ...apps, [screen]: progress },
      lastInstalled: isNewlyComplete(apps[screen], progress) ? name : lastInstalled,
    }));

  async prepare(): Promise<void> {
    await this.chooseUseCases();
    await this.findInstalledParts();
    const tasks = await listDownloads();
    await Promise.all(tasks.map(({ id }) => resumeDownload(id)));
    const links = new Set(this.state.getState().useCases.map(({ model }) => model.modelDownloadLink));
    for (const { id } of tasks) if (links.has(id)) await this.linkModel(id);
    await DownloadManagerService.processDownloadedApps(this.setApp, () => {});
  }

  /** Fits the use cases to this device, and selects the one that was viewed last. */
  private async chooseUseCases(): Promise<void> {
    const { hasCloud } = this.state.getState();
    const memory = await getTotalMemoryGB();
    let useCases = [...USE_CASES];
    if (memory >= 10 && (await phone.LlamaCpp.isCPUi8mmSupported())) {
      useCases = useCases.map((useCase) => ({
        ...useCase,
        model: HIGH_RAM_USE_CASE_MODELS[useCase.id] ?? useCase.model,
      }));
      await UserSettingsService.saveSetting(UserSettingKey.ENABLE_CPU_REPACK, true);
    }
    let selected = UseCaseId.BASIC;
    if (memory < 6) {
      selected = hasCloud ? UseCaseId.CLOUD : UseCaseId.EXPERT;
      useCases.sort((a, b) => Number(b.id === selected) - Number(a.id === selected));
    }
    if (memory > 6) {
      const last = await phone.store.get(LAST_SELECTED);
      const known = useCases.find(({ id }) => id === last)?.id;
      if (known && (known !== UseCaseId.CLOUD || hasCloud)) selected = known;
    }
    this.state.setState({ memory, useCases, selected });
  }

  private async findInstalledParts(): Promise<void> {
    const { useCases } = this.state.getState();
    const links = [...new Set(useCases.map(({ model }) => model.modelDownloadLink))];
    const apps = [...new Set(useCases.flatMap(({ enabledFeatures }) => enabledFeatures))];
    // Not awaited: this asks a server.
    void findUnavailableApps(apps).then((unavailable) => this.state.setState({ unavailable }));
    const [isModelThere, isAppThere] = await Promise.all([
      Promise.all(links.map((link) => !link || phone.files.exists(pathOfModel(link)))),
      Promise.all(
        apps.map(({ app_data_dirname: folder }) => !folder || phone.files.exists(`${APP_DATA_PATH}/${folder}/`)),
      ),
    ]);
    const complete = (keys: string[], isThere: boolean[]) =>
      Object.fromEntries(keys.filter((_, index) => isThere[index]).map((key) => [key, COMPLETE]));
    this.state.setState({
      models: complete(links, isModelThere),
      apps: complete(
        apps.map(({ screen }) => screen),
        isAppThere,
      ),
    });
  }

  /** Called for the card in the middle of the carousel. */
  select(id: UseCaseId): void {
    if (this.state.getState().selected !== id) this.state.setState({ selected: id });
    this.selectionWriter.schedule(() => phone.store.set(LAST_SELECTED, id));
  }

  /** Asks before anything is downloaded. */
  async selectUseCase(useCase: UseCase): Promise<void> {
    if (this.state.getState().memory < useCase.minRamRequired) return;
    const total = getTotalDownloadSize(useCase);
    if (total > 0) {
      const message = '{{size}} of additional data will be downloaded.';
      const buttons = [{ text: 'Cancel', style: 'cancel' as const }, { text: 'Download' }];
      const options = { pieces: { size: formatBytes(total) }, cancelable: true };
      const pressed = await ask('Additional download required', message, buttons, options);
      if (pressed !== 1) return;
    }
    await this.downloadUseCase(useCase);
  }

  async downloadUseCase({ model, enabledFeatures }: UseCase): Promise<void> {
    const link = model.modelDownloadLink;
    this.state.setState({ isStarting: true });
    try {
      if (link && !isComplete(this.state.getState().models[link])) await this.downloadModel(link);
      const enabled = await UserSettingsService.getEnabledApps();
      const isDone = ({ screen }: MiniAppDefinition) => {
        const { apps, unavailable } = this.state.getState();
        return unavailable.includes(screen) || (enabled.includes(screen) && isComplete(apps[screen]));
      };
      for (const app of enabledFeatures) if (!isDone(app)) await this.downloadApp(app);
    } finally {
      this.state.setState({ isStarting: false });
    }
  }

  private async downloadModel(link: string): Promise<void> {
    this.setModel(link, { downloadedPercentage: 0, installing: false });
    try {
      await this.linkModel(link, () => startDownload(link, [modelFile(link)]));
    } catch (error) {
      this.setModel(link, { downloadedPercentage: 0, installing: false, failed: true });
      throw error;
    }
  }

  private linkModel(link: string, start?: () => Promise<void>): Promise<void> {
    return DownloadManagerService.linkDownloadCallbacks(link, { id: link, start }, this.setModel, () =>
      checkFile(modelFile(link)),
    );
  }

  /** The user is told of a failure, and the other apps go on. */
  private async downloadApp(app: MiniAppDefinition): Promise<void> {
    this.setApp(app, { downloadedPercentage: 0, installing: false });
    try {
      await DownloadManagerService.downloadApp(app, this.setApp, () => {});
    } catch (error) {
      this.setApp(app, { downloadedPercentage: 0, installing: false, failed: true });
      tell('Error', 'An error occurred while installing {{name}}: {{error}}', { name: t(app.name), error });
    }
  }

  /** Stores the first settings and gives the next screen. */
  async start({ id, model, enabledFeatures }: UseCase): Promise<FirstScreen> {
    if (id === UseCaseId.EXPERT) return { screen: 'InferenceSettingsScreen' };
    const isCloud = id === UseCaseId.CLOUD;
    await UserSettingsService.saveInferenceSettings({
      type: isCloud ? 'veyra-cloud' : 'local',
      modelPath: isCloud ? 'veyra/veyra-cloud' : pathOfModel(model.modelDownloadLink),
      visionModelPath: null,
      apiKey: null,
      apiModel: null,
      promptSettings: model.promptSettings,
      attachedCharId: null,
      title: model.modelName,
      persona: await UserSettingsService.getDefaultPersona(),
      samplerPresetId: null,
    });
    if (isCloud) await UserSettingsService.saveSetting(UserSettingKey.SD_SELECTED_MODEL_ID, 'iniverse');
    // Those that need no download haven't been added yet.
    const { apps, unavailable } = this.state.getState();
    const ready = enabledFeatures.map(({ screen }) => screen).filter((screen) => isComplete(apps[screen]));
    const added = ready.filter((screen) => !unavailable.includes(screen));
    await UserSettingsService.changeEnabledApps((enabled) => [...new Set([...enabled, ...added])]);
    const hasCharacters = [UseCaseId.ROLEPLAY, UseCaseId.POWER_USER, UseCaseId.CLOUD].includes(id);
    if (hasCharacters || id === UseCaseId.FRIEND) {
      await UserSettingsService.saveSetting(UserSettingKey.START_SCREEN, 'characters');
    }
    await UserPreferences.setCharacterSelectionLayout(CharacterSelectionScreenLayout.GRID);
    return hasCharacters ? { screen: 'CharacterSelectionScreen' } : { screen: 'WelcomeScreen', params: {} };
  }
}

const pathOfModel = (link: string) => `file://${MODEL_LOCAL_FILE_PATH_BASE}${getFilenameWithExtFromPath(link)}`;
