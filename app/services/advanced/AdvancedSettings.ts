/*
 * Binds the fields of the advanced settings to their stored values on top of SettingsForm. Typed
 * numbers wait in the form until it is left, while switches, the cache type and presets go through
 * changeNow, whose result tells whether storing worked. A new context length, flash attention,
 * cache type or device also clears the language model's caches once it is stored. The device takes
 * a path of its own: it is shown first, then tried, and stored only if it starts.
 */
import { phone } from '../../../phone/ports/phone.ts';
import type { SamplerPreset } from '../../models/User.ts';
import { choiceField, preferenceField, type SettingField, SettingsForm } from '../settings/SettingsForm.ts';
import { UserService } from '../settings/UserService.ts';
import { type GpuDevice, type KVCacheType, UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { TaskMgrService } from '../tasks/TaskMgrService.ts';
import { askForText, isConfirmed, tell, tellError } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { NUMBER_FIELDS } from './numberFields.ts';
import { BUILT_IN_PRESETS, isOwnPreset, matchesPreset, presetFromTexts, textsOfPreset } from './samplerPresets.ts';

/** More layers than any model has. */
const ALL_LAYERS = '999';

/**
 * The form lists all presets, the store only the user's own: show puts the built-in ones in front,
 * read filters them out again. With three built-in presets and one own, the form holds four and
 * the store one.
 */
const presets: SettingField<UserSettingKey.SAMPLER_PRESETS, readonly SamplerPreset[]> = {
  key: UserSettingKey.SAMPLER_PRESETS,
  show: (own) => [...BUILT_IN_PRESETS, ...own],
  read: (all) => ({ value: all.filter(isOwnPreset) }),
};

/**
 * The keys are the names by which values, changeNow, store and show address a field. The fields
 * layers and contextSize come from NUMBER_FIELDS.
 */
const FIELDS = {
  ...NUMBER_FIELDS,
  noMmap: choiceField(UserSettingKey.NO_MMAP_SETTING),
  noBackgroundTasks: choiceField(UserSettingKey.DO_NOT_PROCESS_BG_TASKS_WHEN_IDLE),
  flashAttention: choiceField(UserSettingKey.ENABLE_FLASH_ATTN),
  logcat: choiceField(UserSettingKey.LOGCAT_ENABLED),
  performanceStats: preferenceField(
    false,
    UserService.getShowPerformanceStatsSetting,
    UserService.setShowPerformanceStatsSetting,
  ),
  kvCacheType: choiceField(UserSettingKey.KV_CACHE_TYPE),
  /** Null is the processor. */
  device: choiceField(UserSettingKey.GPU_DEVICE),
  presets,
};

/** Settings of sampler and engine. Numbers are stored when the screen is left, everything else at once. */
export class AdvancedSettings extends SettingsForm<typeof FIELDS> {
  /** What else than the processor can compute on this kind of computer. */
  accelerators: readonly string[] = [];
  /** The chosen engine is a server. */
  usesServer = false;

  constructor() {
    super(FIELDS, {
      onStored: async (changed) => {
        // Sampler values such as topP leave the caches as they are.
        if (changed.includes('contextSize')) await UserService.clearLLMCaches();
      },
    });
  }

  protected override async readStored() {
    // Started without await so that it runs alongside the reads below. It handles its own failure:
    // the user is told, and the form still opens, with no accelerators to choose from.
    const accelerators = phone.LlamaCpp.accelerators().catch(tellError);
    // If either read fails, this method rejects before accelerators and usesServer are touched, so
    // both keep their earlier values.
    const [stored, [engine]] = await Promise.all([super.readStored(), UserSettingsService.getInferenceSettings()]);
    this.usesServer = engine.type !== 'local';
    this.accelerators = (await accelerators) ?? [];
    return stored;
  }

  async toggleNoMmap(on: boolean): Promise<void> {
    await this.changeNow('noMmap', on);
  }

  async toggleDoNotProcessBGTasksWhenIdle(on: boolean): Promise<void> {
    const isStored = await this.changeNow('noBackgroundTasks', on);
    // Runs only after true has been stored. If storing failed, the queue goes on, in line with the
    // unchanged setting.
    if (isStored && on) await TaskMgrService.cancelBackgroundTasksQueue().catch(tellError);
  }

  async toggleShowPerformanceStatsSetting(on: boolean): Promise<void> {
    await this.changeNow('performanceStats', on);
  }

  async toggleFlashAttn(on: boolean): Promise<void> {
    // Clears the caches whether the switch goes on or off, but not when the change could not be
    // stored.
    if (await this.changeNow('flashAttention', on)) await UserService.clearLLMCaches().catch(tellError);
  }

  async toggleLogcatEnabled(on: boolean): Promise<void> {
    await this.changeNow('logcat', on);
  }

  async toggleKvCacheType(type: KVCacheType): Promise<void> {
    if (await this.changeNow('kvCacheType', type)) await UserService.clearLLMCaches().catch(tellError);
  }

  /** Null is the processor. If the device can't be used, the user is told why and the earlier choice is kept. */
  async selectGPUDevice(device: GpuDevice | null): Promise<void> {
    // Kept for the failure case, because the next line already shows the new choice while the
    // device is being tried.
    const before = { device: this.values.device, layers: this.values.layers };
    // The two belong together: a device takes all layers, the processor leaves none to a device.
    this.show({ device, layers: device ? ALL_LAYERS : '0' });
    try {
      // Comes before storing, so a device that can't be started does not get into the settings.
      // The processor needs no such trial.
      if (device) await phone.LlamaCpp.llamaBackendInit(device, false, false);
      await this.store('layers');
      await this.store('device');
      await UserService.clearLLMCaches();
    } catch (error) {
      this.show(before);
      tell('Failed to set hardware acceleration', messageOf(error));
    }
  }

  async shareLogcat(): Promise<void> {
    try {
      if (!(await phone.share.isAvailable())) tell('Error', 'Sharing is not available on this device');
      else if (await phone.files.exists('/caches/logcat.txt')) {
        await phone.share.open({ path: 'file:///caches/logcat.txt' });
      } else tell('Error', 'Log file does not exist');
    } catch (error) {
      tell('Error', 'Failed to share log file: {{error}}', { error });
    }
  }

  /**
   * Fills the fields as typing would, so the numbers are stored only when the screen is left.
   */
  selectPreset(preset: SamplerPreset): void {
    this.change(textsOfPreset(preset));
  }

  /**
   * Worked out anew from the fields at each call, so editing a number by hand can deselect a
   * preset. Several ids come back if more than one preset matches.
   */
  getSelectedSamplerPresetIds(): string[] {
    return this.values.presets.filter((preset) => matchesPreset(preset, this.values)).map(({ id }) => id);
  }

  async saveCurrentAsSamplerPreset(): Promise<void> {
    const answer = await askForText(
      'Create a new preset',
      'This saves your current advanced settings as a new sampler preset.',
      { placeholder: 'New Preset Name', buttons: [{ text: 'Cancel', style: 'cancel' }, { text: 'OK' }] },
    );
    // The position of OK among the buttons above; any other answer ends here without a message.
    if (answer.button !== 1) return;
    // An empty answer takes the default name, but one made of spaces is kept and then rejected by
    // the next check.
    const name = answer.text || 'New Preset';
    if (!name.trim()) {
      tell('Error', 'Preset name cannot be empty');
      return;
    }
    // Gives no preset if a text such as 'warm' can't be read as a number. The fields are then
    // validated and the first error is told.
    const preset = presetFromTexts(name, this.values);
    if (preset) await this.changeNow('presets', [...this.values.presets, preset]);
    else if (!this.validateSettings()) tell('Error', Object.values(this.state.getState().errors)[0] ?? '');
  }

  async deleteSamplerPreset(id: string): Promise<void> {
    const question = 'Are you sure you want to delete this preset?';
    if (!(await isConfirmed('Delete Preset', question, { text: 'Delete', style: 'destructive' }))) return;
    // Hands over the whole list on show; the field's read drops the built-in presets before
    // storing.
    await this.changeNow(
      'presets',
      this.values.presets.filter((preset) => preset.id !== id),
    );
  }
}
