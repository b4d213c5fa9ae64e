import { withoutPage } from '../../phone/device/shared/withoutPage.ts';
import { Emitter } from '../../phone/ports/events.ts';
import { connectPhone } from '../../phone/ports/phone.ts';
import type { PlayerEvents } from '../../phone/ports/player.ts';
import type { Recogniser } from '../../phone/ports/recogniser.ts';
import type { Speech } from '../../phone/ports/speech.ts';
import { device } from './testDevice.ts';

type EventsOf<Port> = Port extends { on(event: infer Name, listener: never): unknown } ? Name : never;

/** A fake speaker and microphone, and a fake user who talks. */
export class Room {
  /** All spoken texts in their order, including the current one. */
  readonly heard: string[] = [];
  isListening = false;
  /** The locale that the recogniser expects, and the voice or language of the last text. */
  listensFor = '';
  speaksWith: string | null = null;
  /** False: the browser sends what it hears to its maker. */
  isPrivate = true;
  /** Duration of each text. */
  textMs = 20;
  private readonly ears = new Emitter<Record<EventsOf<Recogniser>, unknown>>();
  private readonly headphones = new Emitter<PlayerEvents>();
  private readonly mouth = new Emitter<Record<EventsOf<Speech>, undefined>>();
  private silence: Promise<unknown> = Promise.resolve();
  private readonly stopped = new Set<string>();

  /** From now on the app uses these devices. */
  constructor() {
    const done = async () => {};
    const listen = (isListening: boolean) => async () => {
      this.isListening = isListening;
    };
    const recogniser = Object.assign(this.ears, {
      isLocal: async () => this.isPrivate,
      start: async (locale: string) => {
        this.listensFor = locale;
        this.isListening = true;
      },
      stop: listen(false),
      destroy: listen(false),
      removeListeners: done,
    });
    const speech = Object.assign(this.mouth, {
      status: async () => 'success',
      duck: done,
      voices: async () => [],
      speak: async (text: string, voice: string | null = null, run = '') => {
        this.speaksWith = voice;
        this.silence = this.silence.then(() => this.sound(text, run));
      },
      stop: async (run = '') => void this.stopped.add(run),
    });
    const sound = { duration: 0, play: async () => 'ended' as const, stop: done, release: done };
    const permissions = { checkNotificationPermission: async () => true };
    connectPhone({
      ...withoutPage(),
      ...device.ports,
      recogniser: recogniser as unknown as Recogniser,
      speech: speech as unknown as Speech,
      player: Object.assign(this.headphones, { load: async () => sound }),
      VeyraNativeUtils: { ...device.ports.VeyraNativeUtils, ...permissions } as never,
    });
  }

  /** The user says this text. Returns false if the app isn't listening. */
  say(text: string): boolean {
    if (!this.isListening) return false;
    this.isListening = false;
    this.ears.emit('results', [text]);
    return true;
  }

  /** The user starts to say this text. */
  begin(words: string): void {
    this.ears.emit('partialResults', [words]);
  }

  /** The microphone fails. With another code, only this attempt fails. */
  fail(message: string, code = 5): void {
    this.isListening = false;
    this.ears.emit('error', { code, message });
  }

  pullOutHeadphones(): void {
    this.headphones.emit('silenced', undefined);
  }

  private async sound(text: string, run: string): Promise<void> {
    if (!this.stopped.has(run)) {
      this.heard.push(text);
      this.mouth.emit('start', undefined, { run });
      await new Promise((resolve) => setTimeout(resolve, this.textMs));
    }
    this.mouth.emit('finish', undefined, { run });
  }
}
