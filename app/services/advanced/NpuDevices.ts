/*
 * Keeps the chosen devices in a small store for display and saves each accepted change at once.
 * The stored choice is loaded by open(), which has to come first, as a toggle starts from the list
 * on show.
 */
import { createStore } from 'zustand/vanilla';
import { showAndStore } from '../settings/showAndStore.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell, tellError } from '../utils/alerts.ts';
import { toggled } from '../utils/values.ts';

export const NPU_DEVICES = ['HTP0', 'HTP1', 'HTP2', 'HTP3'] as const;

/** The parts of the neural processor that take a model's layers, in the order in which they were chosen. */
export class NpuDevices {
  /**
   * Empty until open() has read the setting, and still empty if reading fails.
   */
  readonly state = createStore<{ devices: readonly string[] }>(() => ({ devices: [] }));

  async open(): Promise<void> {
    try {
      this.state.setState({ devices: await UserSettingsService.getSetting(UserSettingKey.HA_DEVICES) });
    } catch (error) {
      tellError(error);
    }
  }

  async toggleHaDevice(device: string): Promise<void> {
    const devices = toggled(this.state.getState().devices, device);
    // If only HTP0 is chosen, toggling it gives an empty list: the user is told, nothing is stored
    // and HTP0 stays chosen.
    if (!devices.length) {
      tell('Selection Error', 'At least one hardware device must be selected.');
      return;
    }
    await showAndStore(this.state, { devices }, () =>
      UserSettingsService.saveSetting(UserSettingKey.HA_DEVICES, devices),
    );
  }
}
