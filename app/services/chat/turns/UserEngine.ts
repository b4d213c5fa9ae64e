import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import { getSamplerSettings } from '../replies/samplerSettings.ts';

/** The engine that the user has set up for everything, for chats without a choice of their own. */
export class UserEngine {
  private used: Awaited<ReturnType<typeof readSettings>> | undefined;

  /** For a start of the engine. */
  async use() {
    this.used = await readSettings();
    return this.used;
  }

  /** Whether the settings differ from those of the last start. */
  async hasChanged(): Promise<boolean> {
    return this.used !== undefined && !areObjectsEqual(this.used, await readSettings());
  }
}

async function readSettings() {
  const [[inferenceSettings], samplerPreset] = await Promise.all([
    UserSettingsService.getInferenceSettings(),
    getSamplerSettings(),
  ]);
  return { inferenceSettings, samplerPreset };
}
