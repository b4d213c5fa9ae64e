/*
 * Holds voice models by path and directs texts to the one chosen last. Choosing or releasing a
 * voice restarts a timer, and when it fires, idle voices other than the current one are ended. A
 * voice that is chosen again before then needs no new process.
 */
import type { Path } from '../../ports/paths.ts';
import type { PcmSound, Provider } from '../../ports/Sherpa.ts';
import type { AppPaths } from '../shared/AppPaths.ts';
import { modelFiles } from './modelFiles.ts';
import { VoiceModel } from './VoiceModel.ts';

/** Unused voices stay loaded for this time, because speakers often alternate. */
const UNUSED_MS = 30_000;

/** Keeps the current voice and recently used ones loaded. */
export class Voices {
  private readonly known = new Map<string, VoiceModel>();
  private current: VoiceModel | undefined;
  private sweep: NodeJS.Timeout | undefined;

  constructor(
    private readonly appPaths: AppPaths,
    private readonly running: Set<number>,
  ) {}

  /** Returns the sample rate. */
  choose(modelDir: Path, modelName: string, dataDir: Path, provider: Provider): Promise<number> {
    const name = `${modelDir}/${modelName}`;
    // Runs when the model is loaded, so the files are looked up again after a crash.
    const findFiles = async () => {
      const { folder, find } = await modelFiles(this.appPaths);
      return {
        folder,
        model: await find(`${modelDir}/${modelName}`),
        tokens: await find(`${modelDir}/tokens.txt`),
        dataDir: dataDir && (await find(dataDir)),
        voices: await find(`${modelDir}/voices.bin`).catch(() => undefined),
      };
    };
    const voice = this.known.get(name) ?? new VoiceModel(findFiles, provider, this.running);
    this.known.set(name, voice);
    this.current = voice;
    this.sweepLater();
    return voice.load();
  }

  async speak(text: string, speaker: number, speed: number, signal: AbortSignal): Promise<PcmSound> {
    if (!this.current) throw new Error('No voice is loaded.');
    return this.current.speak(text, speaker, speed, signal);
  }

  release(): void {
    this.current = undefined;
    this.sweepLater();
  }

  /**
   * The map is emptied before waiting, so that a voice chosen meanwhile gets a new model and not
   * one that is ending.
   */
  async endAll(): Promise<void> {
    clearTimeout(this.sweep);
    this.current = undefined;
    const voices = [...this.known.values()];
    this.known.clear();
    await Promise.all(voices.map((voice) => voice.end()));
  }

  private sweepLater(): void {
    clearTimeout(this.sweep);
    // The timer is unreferenced and so doesn't keep the program alive.
    this.sweep = setTimeout(() => {
      for (const [name, voice] of this.known) {
        // A voice that is still busy is left for a later sweep.
        if (voice === this.current || !voice.isIdle) continue;
        this.known.delete(name);
        void voice.end();
      }
      // With a current voice and a busy one, 2 > 1 starts another wait. With just the current one,
      // 1 > 1 is false and the sweeping stops.
      if (this.known.size > (this.current ? 1 : 0)) this.sweepLater();
    }, UNUSED_MS).unref();
  }
}
