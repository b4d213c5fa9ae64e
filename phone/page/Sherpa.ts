/*
 * Joins the device's speech functions with the page's speaker and microphone. Each spoken text has
 * an abort controller that reaches both the device and the speaker, and it stays in a map until it
 * has ended. Recognised texts from the microphone or a file arrive as async iterables and leave as
 * events. `generateVoice` doesn't wait for the sound, nor `startRecognisingAudioFile` for the
 * texts, so their later failures come as SHERPA_ERROR.
 */
import { Emitter } from '../ports/events.ts';
import type { PcmSound, RecognisedText, Sherpa, SherpaEvents, SherpaPageSide } from '../ports/Sherpa.ts';
import { errorText } from '../ports/WireEndpoint.ts';
import { openSpeaker } from './sound/openSpeaker.ts';
import { testCommands } from './testCommands.ts';

const LISTENING = { run: '', side: 'recognition' } as const;

/** Plays the audio of the device's voices, sends the microphone to its recognisers, and raises the events of both. */
export class PageSherpa extends Emitter<SherpaEvents> implements Sherpa {
  /** Texts that haven't ended yet. */
  private readonly speaking = new Map<AbortController, { run: string; ended: Promise<void> }>();
  /** Resolves to the function that closes it. */
  private microphone: Promise<() => void> | undefined;
  /**
   * Shared by the running file recognitions. An aborted controller can't be used again, so
   * `disposeStt` replaces it.
   */
  private reading = new AbortController();

  constructor(private readonly device: SherpaPageSide) {
    super();
  }

  async initTts(...voice: Parameters<Sherpa['initTts']>): Promise<void> {
    const [rate, speaker] = await Promise.all([this.device.initTts(...voice), openSpeaker()]);
    speaker.prepare(rate);
  }

  async generateVoice(text: string, speaker: number, speed: number, run = ''): Promise<void> {
    const stopping = new AbortController();
    const ended = this.play(this.device.speak(text, speaker, speed, stopping.signal), run, stopping);
    this.speaking.set(stopping, { run, ended });
    ended.then(() => this.speaking.delete(stopping));
  }

  /**
   * Without a run, all texts stop. With one, the texts of other runs go on.
   */
  async stopTts(run?: string): Promise<void> {
    const stopped = [...this.speaking].filter(([, text]) => run === undefined || text.run === run);
    // In reverse order, so that no text starts when the one before it is stopped.
    for (const [stopping] of stopped.toReversed()) stopping.abort();
    await Promise.all(stopped.map(([, { ended }]) => ended));
  }

  disposeTts(): Promise<void> {
    return this.device.disposeTts();
  }

  initStt(...settings: Parameters<Sherpa['initStt']>): Promise<void> {
    return this.device.initStt(...settings);
  }

  async startRecognisingVoice(): Promise<void> {
    this.microphone ??= this.openMicrophone();
    // Kept because the field may be cleared, and filled by a new start, while this waits. A
    // failure then mustn't discard the newer microphone.
    const opening = this.microphone;
    try {
      await opening;
    } catch (error) {
      if (this.microphone === opening) this.microphone = undefined;
      throw error;
    }
  }

  async stopRecognisingVoice(): Promise<void> {
    const { microphone } = this;
    // Cleared before the wait, so that a start in the meantime opens a microphone of its own. If
    // opening failed, there is nothing to close.
    this.microphone = undefined;
    (await microphone?.catch(() => undefined))?.();
  }

  async startRecognisingAudioFile(source: string): Promise<void> {
    const texts = await this.device.recogniseFile(source, this.reading.signal);
    // Not awaited. The completion event follows an error too, so listeners get it in either case.
    this.tell(texts)
      .catch((error) => this.emit('SHERPA_ERROR', errorText(error), LISTENING))
      .then(() => this.emit('FILE_PROCESSING_COMPLETE', undefined, LISTENING));
  }

  async disposeStt(): Promise<void> {
    this.reading.abort();
    this.reading = new AbortController();
    await this.stopRecognisingVoice();
    await this.device.disposeStt();
  }

  /** Never rejects: errors become events. */
  private async play(sound: Promise<PcmSound>, run: string, stopping: AbortController): Promise<void> {
    const origin = { run, side: 'speech' } as const;
    // It may reject while the speaker is still loading.
    sound.catch(() => {});
    try {
      const speaker = await openSpeaker();
      await speaker.play(sound, {
        queue: run,
        signal: stopping.signal,
        onReport: (event) => this.emit(event === 'start' ? 'SPEECH_START' : 'SPEECH_ENDING', undefined, origin),
      });
      this.emit('SPEECH_END', undefined, origin);
    } catch (error) {
      // When the speaker fails to open or play, the signal also tells the device to stop making
      // this sound.
      stopping.abort();
      this.emit('SHERPA_ERROR', errorText(error), origin);
    }
  }

  private async openMicrophone(): Promise<() => void> {
    const { openMicrophone } = await import('./sound/microphone.ts');
    const microphone = await openMicrophone().catch((error) => {
      // Tests have no microphone and send texts through the control port.
      if (!testCommands.isUnderTest) throw error;
    });
    let isClosed = false;
    const stopCommands = testCommands.on('say', ([text, { partial = [] } = {}]) => {
      for (const heard of partial) this.hear({ text: heard, isFinal: false });
      this.hear({ text, isFinal: true });
    });
    const listen = async (sound: PcmSound) => {
      try {
        await this.tell(await this.device.recognise({ rate: sound.rate, pieces: sound.pieces }));
        // The texts should end only after closing. An earlier end counts as a failure, which
        // closes the microphone below and is reported.
        if (!isClosed) throw new Error('The microphone is gone.');
      } catch (error) {
        if (!isClosed) await this.stopRecognisingVoice();
        this.emit('SHERPA_ERROR', errorText(error), LISTENING);
      }
    };
    // Not awaited, because it goes on until the microphone closes. Waiting here would keep
    // `stopRecognisingVoice` from getting the closing function.
    if (microphone) listen(microphone);
    return () => {
      isClosed = true;
      stopCommands();
      microphone?.close();
    };
  }

  private async tell(texts: AsyncIterable<RecognisedText>): Promise<void> {
    for await (const heard of texts) this.hear(heard);
  }

  private hear({ text, isFinal }: RecognisedText): void {
    this.emit(isFinal ? 'RECOGNISED_SPEECH' : 'RECOGNISED_PARTIAL_SPEECH', text, LISTENING);
  }
}
