import { createStore } from 'zustand/vanilla';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tellError } from '../../utils/alerts.ts';
import { DebouncedWriter } from '../../utils/DebouncedWriter.ts';

const { ELEVENLABS_API_KEY } = UserSettingKey;

/** The API key of the user's ElevenLabs account. It is saved while the user types. */
export class ElevenLabsKey {
  /** `stored` is the key that the voices are loaded with; null until it is read. The field is disabled until then. */
  readonly state = createStore<{ stored: string | null; key: string }>(() => ({ stored: null, key: '' }));
  private readonly writer = new DebouncedWriter();

  async open(): Promise<void> {
    try {
      const key = await UserSettingsService.getSetting(ELEVENLABS_API_KEY);
      this.state.setState({ key, stored: key });
    } catch (error) {
      tellError(error);
    }
  }

  change(key: string): void {
    this.state.setState({ key });
    this.writer.schedule(async () => {
      try {
        await UserSettingsService.saveSetting(ELEVENLABS_API_KEY, key);
        this.state.setState({ stored: key });
      } catch (error) {
        tellError(error);
      }
    });
  }
}
