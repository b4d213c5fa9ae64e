import type { SessionCore } from './SessionCore.ts';

/** The other screen has opened by then. */
const TELL_AFTER_MS = 200;

/** Whether the engine can see pictures. If not, the user is led to the vision models. */
export async function canShowPictures(core: SessionCore): Promise<boolean> {
  const { inferenceSettings } = core.state;
  if (inferenceSettings.visionModelPath || core.rules.seesPictures(inferenceSettings)) return true;
  await core.request({ kind: 'open', screen: 'InferenceSettingsScreen' });
  tellLater(core, core.rules.noVision);
  return false;
}

export function tellLater(core: SessionCore, problem: string): void {
  setTimeout(() => core.alert('Error', problem), TELL_AFTER_MS);
}
