/*
 * Connects the page's speech requests to two long-lived objects, one for voices and one for
 * recognition, each working through separate model processes. Recorded sound arrives in pieces or
 * from a wave file, and both ways feed the same recogniser.
 */
import type { SherpaPageSide } from '../ports/Sherpa.ts';
import type { DeviceContext } from './context.ts';
import { findRecogniser } from './Sherpa/findRecogniser.ts';
import { SpeechRecogniser } from './Sherpa/SpeechRecogniser.ts';
import { Voices } from './Sherpa/Voices.ts';
import { openWaveFile } from './Sherpa/waveFile.ts';

/** Runs the speech models. The page plays and records the sound. */
export function createSherpa({ appPaths, page, modelProcesses, onClose }: DeviceContext): SherpaPageSide {
  const voices = new Voices(appPaths, modelProcesses);
  const recogniser = new SpeechRecogniser(modelProcesses);
  // Serves both events below, so models are ended when the page detaches as well as when the
  // device closes.
  const end = async () => {
    await Promise.all([voices.endAll(), recogniser.end()]);
  };
  page.on('detached', end);
  onClose(end);

  return {
    initTts: (...voice) => voices.choose(...voice),
    speak: (...text) => voices.speak(...text),
    // Releasing keeps the voice's process loaded for a while, whereas disposeStt ends the
    // recogniser's processes.
    disposeTts: async () => voices.release(),
    // The files are found before open ends the previous recogniser, so a missing file leaves that
    // one running.
    initStt: async (...settings) => recogniser.open(await findRecogniser(appPaths, ...settings)),
    recognise: async ({ pieces }) => recogniser.understand(pieces),
    recogniseFile: async (source, signal) =>
      recogniser.understand(await openWaveFile(await appPaths.realSource(source), signal)),
    disposeStt: () => recogniser.end(),
  };
}
