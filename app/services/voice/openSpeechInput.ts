import { STTService } from './STTService.ts';

export interface SpeechInput {
  recogniser: STTService;
  dispose(): Promise<void>;
}

/** Opens the recogniser. `listen` adds the caller's listeners, and returns functions that remove them on `dispose`. */
export async function openSpeechInput(
  language: string,
  listen: (recogniser: STTService) => (() => void)[],
): Promise<SpeechInput> {
  const recogniser = await STTService.getInstance(language);
  const removals = listen(recogniser);
  return {
    recogniser,
    async dispose() {
      for (const remove of removals) remove();
      await recogniser.dispose();
    },
  };
}
