import { Emitter } from '../ports/events.ts';
import type { Heard, PcmSound, Sherpa, SherpaEvents, SherpaPageSide } from '../ports/Sherpa.ts';
import { errorText } from '../ports/wireEnd.ts';
import { orders } from './orders.ts';
import { openSpeaker } from './sound/openSpeaker.ts';

const LISTENING = { run: '', side: 'recognition' } as const;

/** Loudspeaker and microphone for the device's voices and recognisers, and the events that depend on them. */
export class PageSherpa extends Emitter<SherpaEvents> implements Sherpa {
  /** Texts that haven't ended, with the run of each. */
  private readonly speaking = new Map<AbortController, { run: string; ended: Promise<void> }>();
  /** Gives what closes it. */
  private microphone: Promise<() => void> | undefined;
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

  async stopTts(run?: string): Promise<void> {
    const stopped = [...this.speaking].filter(([, text]) => run === undefined || text.run === run);
    // The last one first: none may begin where the one before it ends.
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
    this.microphone = undefined;
    (await microphone?.catch(() => undefined))?.();
  }

  async startRecognisingAudioFile(source: string): Promise<void> {
    const texts = await this.device.recogniseFile(source, this.reading.signal);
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

  /** Never fails: how it ends is an event. */
  private async play(sound: Promise<PcmSound>, run: string, stopping: AbortController): Promise<void> {
    const origin = { run, side: 'speech' } as const;
    // It may fail while the loudspeaker's code still loads.
    sound.catch(() => {});
    try {
      const speaker = await openSpeaker();
      await speaker.play(sound, {
        line: run,
        signal: stopping.signal,
        onReport: (event) => this.emit(event === 'start' ? 'SPEECH_START' : 'SPEECH_ENDING', undefined, origin),
      });
      this.emit('SPEECH_END', undefined, origin);
    } catch (error) {
      stopping.abort();
      this.emit('SHERPA_ERROR', errorText(error), origin);
    }
  }

  private async openMicrophone(): Promise<() => void> {
    const { openMicrophone } = await import('./sound/microphone.ts');
    const microphone = await openMicrophone().catch((error) => {
      // Whoever checks the app speaks through the control port.
      if (!orders.obeyed) throw error;
    });
    let isClosed = false;
    const ignoreOrders = orders.on('say', ([text, { partial = [] } = {}]) => {
      for (const heard of partial) this.hear({ text: heard, isFinal: false });
      this.hear({ text, isFinal: true });
    });
    const listen = async (sound: PcmSound) => {
      try {
        await this.tell(await this.device.recognise({ rate: sound.rate, pieces: sound.pieces }));
        if (!isClosed) throw new Error('The microphone is gone.');
      } catch (error) {
        if (!isClosed) await this.stopRecognisingVoice();
        this.emit('SHERPA_ERROR', errorText(error), LISTENING);
      }
    };
    if (microphone) listen(microphone);
    return () => {
      isClosed = true;
      ignoreOrders();
      microphone?.close();
    };
  }

  private async tell(texts: AsyncIterable<Heard>): Promise<void> {
    for await (const heard of texts) this.hear(heard);
  }

  private hear({ text, isFinal }: Heard): void {
    this.emit(isFinal ? 'RECOGNISED_SPEECH' : 'RECOGNISED_PARTIAL_SPEECH', text, LISTENING);
  }
}
