import { createStore } from 'zustand/vanilla';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { DebouncedWriter } from '../../utils/DebouncedWriter.ts';

const { ELEVENLABS_API_KEY } = UserSettingKey;

/** The API key of the user's ElevenLabs account. It is saved while the user types. */
export class ElevenLabsKey {
  /** The field is disabled until the stored key is loaded. */
  readonly state = createStore(() => ({ isReading: true, key: '' }));
  private readonly writer = new DebouncedWriter();

  async open(): Promise<void> {
    try {
      this.state.setState({ key: await UserSettingsService.getSetting(ELEVENLABS_API_KEY), isReading: false });
    } catch (error) {
      tellError(error);
    }
  }

  change(key: string): void {
    this.state.setState({ key });
    this.writer.schedule(() => UserSettingsService.saveSetting(ELEVENLABS_API_KEY, key).catch(tellError));
  }
}
