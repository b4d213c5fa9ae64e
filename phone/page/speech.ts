import { Emitter } from '../ports/events.ts';
import type { Speech, SpeechPageSide } from '../ports/speech.ts';
import { connection } from './connection.ts';
import { duckSounds } from './player.ts';
import { openSpeaker } from './sound/openSpeaker.ts';

const VOICES_WAIT_MS = 1000;
/** Nobody has spoken yet, and the first screen is there. */
const LOOK_AFTER_MS = 2000;
const LINE = 'phone';

interface Spoken {
  text: string;
  voiceId: string | null;
  run: string;
  /** Ends it early. */
  stopping: AbortController;
}

/** How a text ends, and when it begins to be heard. */
type Say = (spoken: Spoken, report: (event: 'start' | 'progress') => void) => Promise<void>;

/**
 * The browser's voices, or the device's where it has none. One text is handed over at a time, so each surely ends in
 * one event.
 */
export class PageSpeech
  extends Emitter<{ start: undefined; progress: undefined; finish: undefined; cancel: undefined }>
  implements Speech
{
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
    return (await browserVoices()).length ? 'success' : this.device.status();
  }

  async duck(on: boolean): Promise<void> {
    this.isDucking = on;
  }

  async voices() {
    const voices = await browserVoices();
    if (!voices.length) return this.device.voices();
    return voices.map(({ voiceURI, name, lang }) => ({ id: voiceURI, name, language: lang }));
  }

  async speak(text: string, voiceId: string | null = null, run = ''): Promise<void> {
    connection.requireInUse();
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
      const say = (await browserVoices()).length ? sayInBrowser : this.sayOnDevice;
      spoken.stopping.signal.throwIfAborted();
      await say(spoken, (event) => this.emit(event, undefined, origin));
      spoken.stopping.signal.throwIfAborted();
      this.emit('finish', undefined, origin);
    } catch {
      this.emit('cancel', undefined, origin);
    }
  }

  private readonly sayOnDevice: Say = async ({ text, voiceId, stopping: { signal } }, report) => {
    const speaker = await openSpeaker();
    const onReport = (event: 'start' | 'ending') => event === 'start' && report(event);
    await speaker.play(this.device.say(text, voiceId, signal), { line: LINE, signal, onReport });
  };
}

/** Chrome forgets the events of an utterance that nobody holds. */
let held: SpeechSynthesisUtterance | undefined;

const sayInBrowser: Say = ({ text, voiceId, stopping: { signal } }, report) =>
  new Promise((resolve, reject) => {
    const utterance = new SpeechSynthesisUtterance(text);
    const voice = speechSynthesis.getVoices().find(({ voiceURI }) => voiceURI === voiceId);
    if (voice) Object.assign(utterance, { voice, lang: voice.lang });
    utterance.onstart = () => report('start');
    utterance.onboundary = () => report('progress');
    utterance.onend = () => resolve();
    utterance.onerror = reject;
    signal.addEventListener('abort', () => {
      speechSynthesis.cancel();
      resolve();
    });
    held = utterance;
    speechSynthesis.speak(held);
  });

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
