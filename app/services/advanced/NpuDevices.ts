import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { UserSettingKey } from '../settings/UserSettingKey.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { messageOf } from '../utils/errors.ts';

export const NPU_DEVICES = ['HTP0', 'HTP1', 'HTP2', 'HTP3'] as const;

/** The parts of the neural processor that take a model's layers, in the order in which they were chosen. */
export class NpuDevices {
  readonly state = createStore<{ devices: readonly string[] }>(() => ({ devices: [] }));

  async open(): Promise<void> {
    try {
      this.state.setState({ devices: await UserSettingsService.getSetting(UserSettingKey.HA_DEVICES) });
    } catch (error) {
      this.alert('Error', messageOf(error));
    }
  }

  async toggleHaDevice(device: string): Promise<void> {
    const { devices: before } = this.state.getState();
    const devices = before.includes(device) ? before.filter((other) => other !== device) : [...before, device];
    if (!devices.length) {
      this.alert('Selection Error', 'At least one hardware device must be selected.');
      return;
    }
    this.state.setState({ devices });
    try {
      await UserSettingsService.saveSetting(UserSettingKey.HA_DEVICES, devices);
    } catch (error) {
      this.state.setState({ devices: before });
      this.alert('Error', messageOf(error));
    }
  }

  private alert(title: string, text: string): void {
    phone.alerts.show(title, text).catch(console.error);
  }
}
