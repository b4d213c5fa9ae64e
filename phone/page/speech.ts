import { Emitter } from '../ports/events.ts';
import type { Speech } from '../ports/speech.ts';
import { duckSounds } from './player.ts';

const VOICES_WAIT_MS = 1000;

interface Spoken {
  text: string;
  voiceId: string | null | undefined;
  run: string;
}

/** The browser's voices. One text is handed over at a time, so each surely ends in one event. */
class BrowserSpeech extends Emitter<{ start: undefined; progress: undefined; finish: undefined; cancel: undefined }> {
  private waiting: Spoken[] = [];
  private current: Spoken | undefined;
  /** Chrome forgets the events of an utterance that nobody holds. */
  private held: SpeechSynthesisUtterance | undefined;

  async status(): Promise<string> {
    return (await browserVoices()).length ? 'success' : 'This browser has no voices.';
  }

  async duck(on: boolean): Promise<void> {
    duckSounds(on);
  }

  async voices() {
    return (await browserVoices()).map(({ voiceURI, name, lang }) => ({ id: voiceURI, name, language: lang }));
  }

  async speak(text: string, voiceId?: string | null, run = ''): Promise<void> {
    const spoken = { text, voiceId, run };
    // At once: a stop that comes while the browser looks for its voices drops this text too.
    this.waiting.push(spoken);
    const status = await this.status();
    if (status !== 'success') {
      this.waiting = this.waiting.filter((other) => other !== spoken);
      throw new Error(status);
    }
    if (!this.current) this.next();
  }

  async stop(): Promise<void> {
    const dropped = [this.current, ...this.waiting];
    this.current = undefined;
    this.waiting = [];
    globalThis.speechSynthesis?.cancel();
    for (const spoken of dropped) if (spoken) this.emit('cancel', undefined, { run: spoken.run });
  }

  private next(): void {
    const spoken = this.waiting.shift();
    this.current = spoken;
    if (!spoken) return;
    const origin = { run: spoken.run };
    const utterance = new SpeechSynthesisUtterance(spoken.text);
    const voice = speechSynthesis.getVoices().find(({ voiceURI }) => voiceURI === spoken.voiceId);
    if (voice) Object.assign(utterance, { voice, lang: voice.lang });
    const end = (event: 'finish' | 'cancel') => () => {
      if (this.current !== spoken) return;
      this.emit(event, undefined, origin);
      this.next();
    };
    utterance.onstart = () => this.current === spoken && this.emit('start', undefined, origin);
    utterance.onboundary = () => this.current === spoken && this.emit('progress', undefined, origin);
    utterance.onend = end('finish');
    utterance.onerror = end('cancel');
    this.held = utterance;
    speechSynthesis.speak(this.held);
  }
}

/** Browsers load their voices when first asked. */
async function browserVoices(): Promise<SpeechSynthesisVoice[]> {
  const { speechSynthesis } = globalThis;
  if (!speechSynthesis) return [];
  if (!speechSynthesis.getVoices().length) {
    await new Promise((resolve) => {
      speechSynthesis.addEventListener('voiceschanged', resolve, { once: true });
      setTimeout(resolve, VOICES_WAIT_MS);
    });
  }
  return speechSynthesis.getVoices();
}

export const speech: Speech = new BrowserSpeech();
