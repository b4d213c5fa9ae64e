import { STTService } from './STTService.ts';

export interface SpeechInput {
  recogniser: STTService;
  dispose(): Promise<void>;
}

/** The recogniser with one's own listeners, which go with it. `listen` adds them, and gives what removes them. */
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
