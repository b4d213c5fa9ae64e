import type { SherpaPageSide } from '../ports/Sherpa.ts';
import type { DeviceContext } from './context.ts';
import { Ears } from './Sherpa/Ears.ts';
import { findEars } from './Sherpa/findEars.ts';
import { Voices } from './Sherpa/Voices.ts';
import { openWaveFile } from './Sherpa/waveFile.ts';

/** The models. Loudspeaker and microphone are the page's. */
export function createSherpa({ places, page, modelProcesses, onClose }: DeviceContext): SherpaPageSide {
  const voices = new Voices(places, modelProcesses);
  const ears = new Ears(modelProcesses);
  const end = async () => {
    await Promise.all([voices.endAll(), ears.end()]);
  };
  page.on('detached', end);
  onClose(end);

  return {
    initTts: (...voice) => voices.choose(...voice),
    speak: (...text) => voices.speak(...text),
    disposeTts: async () => voices.release(),
    initStt: async (...settings) => ears.open(await findEars(places, ...settings)),
    recognise: async ({ pieces }) => ears.understand(pieces),
    recogniseFile: async (source, signal) =>
      ears.understand(await openWaveFile(await places.realSource(source), signal)),
    disposeStt: () => ears.end(),
  };
}
