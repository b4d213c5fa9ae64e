import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { VeyraChatService } from './VeyraChatService.ts';

/** Gets the engine on this device ready while the user still looks around: the first chat opens the sooner. */
export async function warmUpEngine(): Promise<void> {
  const [setUp] = await UserSettingsService.getInferenceSettings();
  if (setUp.type === 'local' && setUp.modelPath) await VeyraChatService.llamaBackendInit();
}
