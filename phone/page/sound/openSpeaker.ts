import type { Speaker } from './Speaker.ts';

let speaker: Promise<Speaker> | undefined;

/** The one loudspeaker. Its code is loaded when somebody first speaks. */
export function openSpeaker(): Promise<Speaker> {
  if (speaker) return speaker;
  speaker = import('./Speaker.ts').then(({ Speaker }) => new Speaker());
  speaker.catch(() => {
    speaker = undefined;
  });
  return speaker;
}
