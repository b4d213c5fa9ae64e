import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import type { SamplerPreset } from '../../models/User.ts';
import { showAndStore } from '../settings/showAndStore.ts';
import { UserService } from '../settings/UserService.ts';
import { type GpuDevice, KVCacheType, USER_SETTING_DEFAULTS, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { isConfirmed, tell, tellError, tellInvalidSettings } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { debounce } from '../utils/values.ts';
import { type FieldTexts, NUMBER_FIELD_NAMES, NUMBER_FIELDS, type NumberFieldName, problemOf } from './numberFields.ts';
import { BUILT_IN_PRESETS, isOwnPreset, matchesPreset, presetFromTexts, textsOfPreset } from './samplerPresets.ts';

const CHECK_AFTER_MS = 500;
/** As many layers as the model has. */
const ALL_LAYERS = 999;

const SWITCHES = {
  noMmap: UserSettingKey.NO_MMAP_SETTING,
  cpuRepack: UserSettingKey.ENABLE_CPU_REPACK,
  noBackgroundTasks: UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE,
  flashAttention: UserSettingKey.ENABLE_FLASH_ATTN,
  logcat: UserSettingKey.LOGCAT_ENABLED,
} as const;

type Switches = Record<keyof typeof SWITCHES | 'performanceStats', boolean>;
const SWITCH_NAMES = Object.keys(SWITCHES) as (keyof typeof SWITCHES)[];

export interface AdvancedSettingsState extends Switches {
  /** The stored values are here, or can't be read. */
  isReady: boolean;
  texts: FieldTexts;
  /** What is wrong with a text. */
  problems: Partial<Record<NumberFieldName, string>>;
  kvCacheType: KVCacheType;
  device: GpuDevice | null;
  presets: readonly SamplerPreset[];
  /** A press on a preset deletes it. */
  isDeletingPresets: boolean;
}

/** The engine's fine adjustments. Numbers are stored when the screen is left, everything else at once. */
export class AdvancedSettings {
  readonly state = createStore<AdvancedSettingsState>(() => ({
    isReady: false,
    texts: textsOf(defaultOf),
    problems: {},
    noMmap: false,
    cpuRepack: false,
    noBackgroundTasks: false,
    flashAttention: false,
    logcat: false,
    performanceStats: false,
    kvCacheType: KVCacheType.F16,
    device: null,
    presets: BUILT_IN_PRESETS,
    isDeletingPresets: false,
  }));
  /** What the fields showed before anything was changed: the rest needs no saving. */
  private stored = textsOf(defaultOf);
  private readonly checkSoon = debounce(() => this.validateSettings(), CHECK_AFTER_MS);

  get now(): AdvancedSettingsState {
    return this.state.getState();
  }

  async open(): Promise<void> {
    await this.read().then((stored) => this.state.setState(stored), tellError);
    this.state.setState({ isReady: true });
  }

  setText(name: NumberFieldName, text: string): void {
    this.setTexts({ [name]: text });
  }

  /** True when every field holds a number that it can take. */
  validateSettings(): boolean {
    const { texts } = this.now;
    const found = NUMBER_FIELD_NAMES.map((name) => [name, problemOf(NUMBER_FIELDS[name], texts[name])] as const);
    const problems = Object.fromEntries(found.filter(([, problem]) => problem));
    this.state.setState({ problems });
    return Object.keys(problems).length === 0;
  }

  /** For every removal of the screen, before it happens. False: it stays, and the user is told. */
  leave(): boolean {
    if (!this.validateSettings()) {
      tellInvalidSettings();
      return false;
    }
    this.saveNumbers().catch(tellError);
    return true;
  }

  toggleNoMmap(on: boolean): Promise<void> {
    return this.toggle('noMmap', on);
  }

  toggleEnableCpuRepack(on: boolean): Promise<void> {
    return this.toggle('cpuRepack', on, () => this.offerRestart('CPU repack setting changed'));
  }

  toggleDoNotProcessBGTasksWhenIdle(on: boolean): Promise<void> {
    return this.toggle('noBackgroundTasks', on, async () => {
      if (on) await TaskMgrService.cancelBackgroundTasksQueue();
    });
  }

  async toggleShowPerformanceStatsSetting(on: boolean): Promise<void> {
    await showAndStore(this.state, { performanceStats: on }, () => UserService.setShowPerformanceStatsSetting(on));
  }

  toggleFlashAttn(on: boolean): Promise<void> {
    return this.toggle('flashAttention', on, () => UserService.clearLLMCaches());
  }

  toggleLogcatEnabled(on: boolean): Promise<void> {
    return this.toggle('logcat', on, async () =>
      tell('Logcat setting changed', 'Please restart Veyra for the changes to take effect.'),
    );
  }

  async toggleKvCacheType(type: KVCacheType): Promise<void> {
    const save = () => UserSettingsService.saveSetting(UserSettingKey.KV_CACHE_TYPE, type);
    if (!(await showAndStore(this.state, { kvCacheType: type }, save))) return;
    await UserService.clearCaches().catch(tellError);
    if (this.now.device === 'opencl' && type !== KVCacheType.F16) {
      tell('Warning', 'OpenCL only supports F16 KV cache type. Your setting will be ignored.');
    }
  }

  /** True when the user wants to see the mini-app that the processor needs. */
  async selectGPUDevice(device: GpuDevice | null): Promise<boolean> {
    const before = { device: this.now.device, texts: this.now.texts };
    try {
      const enabled = await UserSettingsService.getEnabledApps();
      if (device === 'qualcomm' && !enabled.includes('QNNInferenceAppScreen')) return await this.offerNpuApp();
      const { hardware } = await phone.system.info();
      if (device === 'vulkan' && hardware.toLowerCase().includes('qcom')) {
        tell(
          'Warning',
          'Your device seem to have a Qualcomm chipset. Please use OpenCL instead of Vulkan for better performance and compatibility.',
        );
        return false;
      }
      const layers = device ? ALL_LAYERS : 0;
      this.state.setState({ device });
      this.setTexts({ layers: String(layers) });
      await UserSettingsService.saveSetting(UserSettingKey.NGL, layers);
      this.stored.layers = String(layers);
      await UserSettingsService.saveSetting(UserSettingKey.GPU_DEVICE, device);
    } catch (error) {
      this.state.setState(before);
      tell('Failed to set hardware acceleration', messageOf(error));
      return false;
    }
    await UserService.clearCaches().catch((error) => tell('Failed to set hardware acceleration', messageOf(error)));
    await this.offerRestart('Hardware acceleration setting changed');
    return false;
  }

  async shareLogcat(): Promise<void> {
    try {
      if (!(await phone.share.isAvailable())) tell('Error', 'Sharing is not available on this device');
      else if (await phone.files.exists('/caches/logcat.txt')) {
        await phone.share.open({ path: 'file:///caches/logcat.txt' });
      } else tell('Error', 'Log file does not exist');
    } catch (error) {
      tell('Error', `Failed to share log file: ${messageOf(error)}`);
    }
  }

  selectPreset(preset: SamplerPreset): void {
    this.setTexts(textsOfPreset(preset));
  }

  getSelectedSamplerPresetIds(): string[] {
    const { presets, texts } = this.now;
    return presets.filter((preset) => matchesPreset(preset, texts)).map(({ id }) => id);
  }

  async saveCurrentAsSamplerPreset(): Promise<void> {
    const answer = await phone.alerts.prompt(
      'Create a new preset',
      'This saves your current advanced settings as a new sampler preset.',
      { placeholder: 'New Preset Name', buttons: [{ text: 'Cancel', style: 'cancel' }, { text: 'OK' }] },
    );
    if (answer.button !== 1) return;
    const name = answer.text || 'New Preset';
    if (!name.trim()) {
      tell('Error', 'Preset name cannot be empty');
      return;
    }
    const preset = presetFromTexts(name, this.now.texts);
    if (preset) await this.changePresets([...this.now.presets, preset]);
    else if (!this.validateSettings()) tell('Error', Object.values(this.now.problems)[0] ?? '');
  }

  async deleteSamplerPreset(id: string): Promise<void> {
    const question = 'Are you sure you want to delete this preset?';
    if (!(await isConfirmed('Delete Preset', question, { text: 'Delete', style: 'destructive' }))) return;
    await this.changePresets(this.now.presets.filter((preset) => preset.id !== id));
  }

  setDeletingPresets(isDeletingPresets: boolean): void {
    this.state.setState({ isDeletingPresets });
  }

  private async read(): Promise<Partial<AdvancedSettingsState>> {
    const [threads, performanceStats, settings] = await Promise.all([
      UserService.getNThreadsSetting(),
      UserService.getShowPerformanceStatsSetting(),
      UserSettingsService.getMultipleSettings([
        ...NUMBER_FIELD_NAMES.flatMap((name) => NUMBER_FIELDS[name].key ?? []),
        ...Object.values(SWITCHES),
        UserSettingKey.KV_CACHE_TYPE,
        UserSettingKey.GPU_DEVICE,
        UserSettingKey.SAMPLER_PRESETS,
      ]),
    ]);
    const texts = textsOf((name) => {
      const { key } = NUMBER_FIELDS[name];
      return key ? settings[key] : threads;
    });
    this.stored = { ...texts };
    return {
      texts,
      performanceStats,
      ...Object.fromEntries(SWITCH_NAMES.map((name) => [name, settings[SWITCHES[name]]])),
      kvCacheType: settings[UserSettingKey.KV_CACHE_TYPE],
      device: settings[UserSettingKey.GPU_DEVICE],
      presets: [...BUILT_IN_PRESETS, ...settings[UserSettingKey.SAMPLER_PRESETS]],
    };
  }

  private setTexts(changes: Partial<FieldTexts>): void {
    this.state.setState({ texts: { ...this.now.texts, ...changes } });
    this.checkSoon();
  }

  /** Stores every number that was changed; what can't be one is left out. */
  private async saveNumbers(): Promise<void> {
    const { texts } = this.now;
    const { contextSize: contextBefore } = this.stored;
    const changed = NUMBER_FIELD_NAMES.filter(
      (name) => texts[name] !== this.stored[name] && !problemOf(NUMBER_FIELDS[name], texts[name]),
    );
    await Promise.all(
      changed.map(async (name) => {
        const { key, read } = NUMBER_FIELDS[name];
        const number = read(texts[name]);
        await (key ? UserSettingsService.saveSetting(key, number) : UserService.setNThreadsSetting(number));
        this.stored[name] = String(number);
      }),
    );
    if (this.stored.contextSize !== contextBefore) await UserService.clearCaches();
  }

  private async toggle(name: keyof typeof SWITCHES, on: boolean, then?: () => Promise<void>): Promise<void> {
    const isStored = await showAndStore(this.state, { [name]: on }, () =>
      UserSettingsService.saveSetting(SWITCHES[name], on),
    );
    if (isStored && then) await then().catch(tellError);
  }

  private async changePresets(presets: readonly SamplerPreset[]): Promise<void> {
    await showAndStore(this.state, { presets }, () =>
      UserSettingsService.saveSetting(UserSettingKey.SAMPLER_PRESETS, presets.filter(isOwnPreset)),
    );
  }

  private async offerNpuApp(): Promise<boolean> {
    const text = 'Enabling NPU requires the Qualcomm Inference mini-app to be enabled.';
    return (await phone.alerts.show('Error', text, [{ text: 'Go to' }, { text: 'Cancel', style: 'cancel' }])) === 0;
  }

  private async offerRestart(title: string): Promise<void> {
    const text = 'Please restart Veyra for the new setting to take effect.';
    if ((await phone.alerts.show(title, text, [{ text: 'Restart Now' }])) !== 0) return;
    await this.saveNumbers();
    await phone.VeyraNativeUtils.forceRestart();
  }
}

function textsOf(numberOf: (name: NumberFieldName) => number): FieldTexts {
  return Object.fromEntries(NUMBER_FIELD_NAMES.map((name) => [name, String(numberOf(name))])) as FieldTexts;
}

function defaultOf(name: NumberFieldName): number {
  const { key } = NUMBER_FIELDS[name];
  return key ? USER_SETTING_DEFAULTS[key] : 0;
}
