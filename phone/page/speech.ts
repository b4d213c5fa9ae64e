import { Emitter } from '../ports/events.ts';
import type { Speech, SpeechEvents, SpeechPageSide } from '../ports/speech.ts';
import { connection } from './connection.ts';
import { duckSounds } from './player.ts';
import { openSpeaker } from './sound/openSpeaker.ts';

const VOICES_WAIT_MS = 1000;
/** Such as "de". Ids of voices are longer. */
const LANGUAGE = /^[a-z]{2,3}$/;
/** Loads the browser's voices after the start, before they are needed. */
const LOOK_AFTER_MS = 2000;
const QUEUE = 'phone';

interface Spoken {
  text: string;
  voiceId: string | null;
  run: string;
  /** Ends it early. */
  stopping: AbortController;
}

type Report = (event: 'start' | 'progress') => void;

/**
 * Speaks with the browser's voices, or with the device's when the browser has no local ones. Texts are passed to the
 * browser one at a time, so that each ends in exactly one event.
 */
export class PageSpeech extends Emitter<SpeechEvents> implements Speech {
  private waiting: Spoken[] = [];
  private current: Spoken | undefined;
  /** Done when the current text has ended. */
  private ended: Promise<void> = Promise.resolve();
  private isDucking = false;

  constructor(private readonly device: SpeechPageSide) {
    super();
    setTimeout(browserVoices, LOOK_AFTER_MS);
  }

  async status(): Promise<string> {
    return (await localVoices()).length ? 'success' : this.device.status();
  }

  async duck(on: boolean): Promise<void> {
    this.isDucking = on;
  }

  async voices() {
    const own = (await localVoices()).length ? [] : await this.device.voices();
    const voices = (await browserVoices()).map((voice) => ({
      id: voice.voiceURI,
      name: voice.name,
      language: voice.lang,
      isOnline: !voice.localService,
    }));
    return [...own, ...voices];
  }

  async speak(text: string, voiceId: string | null = null, run = ''): Promise<void> {
    connection.requireActive();
    this.waiting.push({ text, voiceId, run, stopping: new AbortController() });
    if (!this.current) this.sayNext();
  }

  async stop(run?: string): Promise<void> {
    const isStopped = (spoken: Spoken) => run === undefined || spoken.run === run;
    const dropped = this.waiting.filter(isStopped);
    this.waiting = this.waiting.filter((spoken) => !isStopped(spoken));
    for (const spoken of dropped) this.emit('cancel', undefined, { run: spoken.run });
    if (!this.current || !isStopped(this.current)) return;
    this.current.stopping.abort();
    await this.ended;
  }

  private sayNext(): void {
    const spoken = this.waiting.shift();
    this.current = spoken;
    duckSounds(this.isDucking && spoken !== undefined);
    if (spoken) this.ended = this.say(spoken).finally(() => this.sayNext());
  }

  private async say(spoken: Spoken): Promise<void> {
    const origin = { run: spoken.run };
    try {
      const voice = await this.findVoice(spoken.voiceId);
      spoken.stopping.signal.throwIfAborted();
      const report = (event: 'start' | 'progress') => this.emit(event, undefined, origin);
      await (typeof voice === 'string' ? this.sayOnDevice(spoken, voice, report) : sayInBrowser(spoken, voice, report));
      spoken.stopping.signal.throwIfAborted();
      this.emit('finish', undefined, origin);
    } catch (error) {
      const reason = spoken.stopping.signal.aborted ? undefined : (error as Error).message || undefined;
      this.emit('cancel', reason, origin);
    }
  }

  /** A voice of the browser, or the id or language of a voice of the device. */
  private async findVoice(id: string | null): Promise<SpeechSynthesisVoice | string> {
    const chosen = (await browserVoices()).find(({ voiceURI }) => voiceURI === id);
    if (chosen) return chosen;
    const local = await localVoices();
    if (id && !local.length) return id;
    const language = id && LANGUAGE.test(id) ? id : globalThis.document?.documentElement.lang || 'en';
    const speaking = local.filter(({ lang }) => lang.split(/[-_]/)[0] === language);
    const [any] = local;
    const best = speaking.find((voice) => voice.default) ?? speaking[0];
    // Any voice is better than silence.
    return best ?? (any && (await this.device.status()) !== 'success' ? any : language);
  }

  private async sayOnDevice({ text, stopping: { signal } }: Spoken, voice: string, report: Report): Promise<void> {
    const speaker = await openSpeaker();
    const onReport = (event: 'start' | 'ending') => event === 'start' && report(event);
    await speaker.play(this.device.say(text, voice, signal), { queue: QUEUE, signal, onReport });
  }
}

/** Chrome drops the events of an utterance without a reference. */
let held: SpeechSynthesisUtterance | undefined;

const sayInBrowser = ({ text, stopping: { signal } }: Spoken, voice: SpeechSynthesisVoice, report: Report) =>
  new Promise<void>((resolve, reject) => {
    const utterance = Object.assign(new SpeechSynthesisUtterance(text), { voice, lang: voice.lang });
    utterance.onstart = () => report('start');
    utterance.onboundary = () => report('progress');
    utterance.onend = () => resolve();
    utterance.onerror = ({ error }) => reject(failureOf(error));
    signal.addEventListener('abort', () => {
      speechSynthesis.cancel();
      resolve();
    });
    held = utterance;
    speechSynthesis.speak(held);
  });

/** Without a message when the user needs none, such as when another window speaks. */
function failureOf(error: SpeechSynthesisErrorCode): Error {
  if (/^(canceled|interrupted|not-allowed)$/.test(error)) return new Error();
  if (error === 'network') return new Error('This voice needs a connection to the internet.');
  return new Error("The browser can't speak with this voice. Choose another one.");
}

/** Browsers load their voices when first asked. */
let firstLook: Promise<unknown> | undefined;

async function browserVoices(): Promise<SpeechSynthesisVoice[]> {
  const { speechSynthesis } = globalThis;
  if (!speechSynthesis) return [];
  if (!speechSynthesis.getVoices().length) {
    firstLook ??= new Promise((resolve) => {
      speechSynthesis.addEventListener('voiceschanged', resolve, { once: true });
      setTimeout(resolve, VOICES_WAIT_MS);
    });
    await firstLook;
  }
  return speechSynthesis.getVoices();
}

/** Voices that send no text over the network. */
const localVoices = async () => (await browserVoices()).filter(({ localService }) => localService);
