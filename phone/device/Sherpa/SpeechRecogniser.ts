/*
 * Turns a stream of sound pieces into interim and final texts, using two model processes. Opening
 * stores the settings and loads both passes; the loaders read these settings again whenever a
 * process has to be restarted. The first pass hears each piece as it arrives and detects the end
 * of an utterance. The pieces of that utterance are then joined and given to the second pass,
 * whose text replaces the first one if there is any.
 */
import type { RecognisedText } from '../../ports/Sherpa.ts';
import { ModelProcess } from './ModelProcess.ts';
import type { RecogniserProcess } from './recogniser.child.ts';
import type { SecondPassProcess } from './secondPass.child.ts';

/** The library's model settings. File names are relative to the models' folder. */
export interface RecogniserSettings {
  folder: string;
  firstPass: object;
  secondPass: object | undefined;
  minSilenceSeconds: number;
  maxSeconds: number;
}

/** Recognises speech while it is spoken. An optional second model corrects each finished utterance. */
export class SpeechRecogniser {
  private readonly firstPass: ModelProcess<RecogniserProcess, void>;
  private readonly secondPass: ModelProcess<SecondPassProcess, void>;
  /**
   * Undefined while closed, which makes loading the first pass fail.
   */
  private settings: RecogniserSettings | undefined;
  /**
   * Keeps counting across restarts, so that no stream number is used twice.
   */
  private lastStream = 0;

  constructor(running: Set<number>) {
    this.firstPass = new ModelProcess('recogniser.child', running, async (process) => {
      if (!this.settings) throw new Error('No recogniser is loaded.');
      const { folder, firstPass, minSilenceSeconds, maxSeconds } = this.settings;
      await process.call('load', folder, firstPass, minSilenceSeconds, maxSeconds);
    });
    // Without a second model this loader does nothing.
    this.secondPass = new ModelProcess('secondPass.child', running, async (process) => {
      if (this.settings?.secondPass) await process.call('load', this.settings.folder, this.settings.secondPass);
    });
  }

  /** Resolves when it is ready to listen. */
  async open(settings: RecogniserSettings): Promise<void> {
    // Must come before the assignment, because end clears the settings. It also makes the next
    // load use the new models.
    await this.end();
    this.settings = settings;
    try {
      await Promise.all([this.firstPass.ready(), settings.secondPass && this.secondPass.ready()]);
    } catch {
      await this.end();
      throw new Error('The recogniser is damaged, or none that can listen here.');
    }
  }

  async *understand(sound: AsyncIterable<Int16Array>): AsyncGenerator<RecognisedText> {
    let stream = await this.begin();
    let said: Int16Array[] = [];
    let text = '';
    let hasFailed = false;
    for await (const piece of sound) {
      // Without a second pass the sound isn't needed again, so it isn't kept.
      if (this.settings?.secondPass) said.push(piece);
      const understood = await this.firstPass.call('hear', stream, piece).catch(async (error) => {
        // One success between two failures resets this. Two failed pieces in a row end the
        // recognition with the error.
        if (hasFailed) throw error;
        // After a crash, the text so far becomes an utterance, and recognition continues with a new one.
        stream = await this.begin();
        return undefined;
      });
      hasFailed = !understood;
      // After a failure, the last interim text counts as finished: if "good morning" was shown
      // before the crash, it is now yielded as final.
      const { text: soFar, isEnd } = understood ?? { text, isEnd: true };
      if (soFar && isEnd) yield { text: await this.hearAgain(said, soFar), isFinal: true };
      else if (soFar && soFar !== text) yield { text: soFar, isFinal: false };
      text = isEnd ? '' : soFar;
      if (isEnd) said = [];
    }
    const rest = await this.firstPass.call('finish', stream);
    if (rest) yield { text: await this.hearAgain(said, rest), isFinal: true };
  }

  /**
   * The settings go first, so that a call arriving meanwhile can't load the first pass again.
   */
  async end(): Promise<void> {
    this.settings = undefined;
    await Promise.all([this.firstPass.end(), this.secondPass.end()]);
  }

  private async begin(): Promise<number> {
    const stream = ++this.lastStream;
    await this.firstPass.call('begin', stream);
    return stream;
  }

  /**
   * The first pass's text remains the answer if there is no second model, if it fails or if it
   * returns nothing.
   */
  private async hearAgain(said: Int16Array[], text: string): Promise<string> {
    if (!this.settings?.secondPass) return text;
    try {
      return (await this.secondPass.call('recognise', joined(said))) || text;
    } catch (error) {
      console.warn('The second pass has failed:', error);
      return text;
    }
  }
}

/**
 * Copies the pieces one after another: with lengths 1600 and 800, the second starts at 1600 and
 * the whole has 2400 samples.
 */
function joined(pieces: Int16Array[]): Int16Array {
  const whole = new Int16Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    whole.set(piece, at);
    at += piece.length;
  }
  return whole;
}
