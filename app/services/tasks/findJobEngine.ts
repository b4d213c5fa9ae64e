import { UserSettingsService } from '../settings/UserSettingsService.ts';

type SetUp = Awaited<ReturnType<typeof UserSettingsService.getInferenceSettings>>[number];

/** The engine settings for a character's background tasks. Undefined if its model doesn't run on this device. */
export async function findJobEngine(characterId?: string): Promise<SetUp | undefined> {
  const [setUp] = await UserSettingsService.getInferenceSettings(characterId);
  return setUp?.type === 'local' && setUp.modelPath ? setUp : undefined;
}
