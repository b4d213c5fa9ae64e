import { createStore } from 'zustand/vanilla';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { LateWriter } from '../../utils/LateWriter.ts';

const { ELEVENLABS_API_KEY } = UserSettingKey;

/** The key of the user's own ElevenLabs account, saved while it is typed. */
export class ElevenLabsKey {
  /** Nothing can be typed before the stored key is known. */
  readonly state = createStore(() => ({ isReading: true, key: '' }));
  private readonly writer = new LateWriter();

  async open(): Promise<void> {
    try {
      this.state.setState({ key: await UserSettingsService.getSetting(ELEVENLABS_API_KEY), isReading: false });
    } catch (error) {
      tellError(error);
    }
  }

  change(key: string): void {
    this.state.setState({ key });
    this.writer.later(() => UserSettingsService.saveSetting(ELEVENLABS_API_KEY, key).catch(tellError));
  }
}
