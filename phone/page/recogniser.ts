/*
 * Turns the browser's speech recognition into the events of the recogniser port. A start cancels
 * the utterance before it, finds out whether the speech can be processed on this device, and then
 * listens through the browser or, under test, waits for a `say` command. Interim texts may come
 * first; then an utterance gives either results or one error, and nothing more once it is
 * destroyed. Starts, stops and destroys share a turn counter, so a start that is still waiting
 * gives way to a later call.
 */
import { t } from '../../design/translation.ts';
import { Emitter } from '../ports/events.ts';
import type { Recogniser } from '../ports/recogniser.ts';
import { connection } from './connection.ts';
import { testCommands } from './testCommands.ts';

/** The code of lasting errors: the app stops listening. */
const LASTING = 5;
/** The code of temporary errors, such as silence: the app tries again. */
const PASSING = 7;
const NONE_HERE = "This browser can't recognise speech. The Voice Chat mini-app brings a recogniser that works in any.";
/**
 * By the browser's error name. An error with an entry here counts as lasting, one without as
 * temporary.
 */
const REASONS: Record<string, string> = {
  'not-allowed': 'Veyra may not use the microphone. Please allow it in your browser.',
  'service-not-allowed': NONE_HERE,
  'audio-capture': 'No microphone was found.',
  network: "The browser's speech recognition can't be reached.",
  'language-not-supported': "The browser's speech recognition doesn't know this language.",
};

interface RecogniserEvents {
  speechStart: undefined;
  speechEnd: undefined;
  speechRecognised: undefined;
  partialResults: string[];
  results: string[];
  error: { code: number; message: string };
}

/** The parts that are used here. The standard types don't contain them yet. */
interface SpeechRecognition {
  lang: string;
  interimResults: boolean;
  processLocally: boolean;
  maxAlternatives: number;
  onspeechstart: () => void;
  onspeechend: () => void;
  onresult: (event: SpeechRecognitionEvent) => void;
  onerror: (event: SpeechRecognitionErrorEvent) => void;
  onend: () => void;
  start(): void;
  stop(): void;
  abort(): void;
}

interface Constructor {
  new (): SpeechRecognition;
  /**
   * Optional, because not every browser has it.
   */
  available?(options: { langs: string[]; processLocally: boolean }): Promise<string>;
}

/**
 * Looks on each call and prefers the standard name to the prefixed one.
 */
function findConstructor(): Constructor | undefined {
  const browser = globalThis as { SpeechRecognition?: Constructor; webkitSpeechRecognition?: Constructor };
  return browser.SpeechRecognition ?? browser.webkitSpeechRecognition;
}

/** One utterance: it ends in `results` or `error`. */
interface Listening {
  stop(): void;
  abort(): void;
}

class BrowserRecogniser extends Emitter<RecogniserEvents> {
  /**
   * What `stop` and `destroy` act on. It stays set after the utterance has ended by itself.
   */
  private current: Listening | undefined;
  /** Number of the latest call. It overtakes a start that still waits. */
  private turn = 0;

  async isLocal(locale: string): Promise<boolean> {
    const Recognition = findConstructor();
    // Nothing could send the sound.
    if (!Recognition || testCommands.isUnderTest) return true;
    const options = { langs: [locale], processLocally: true };
    // Only a package that is already installed counts. `downloadable`, a rejection and a missing
    // method all give false.
    return (await Recognition.available?.(options).catch(() => undefined)) === 'available';
  }

  async start(locale: string): Promise<void> {
    await this.destroy();
    // Read after `destroy`, which has advanced the number, so that it belongs to this start.
    const { turn } = this;
    const isLocal = await this.isLocal(locale);
    // If this start has turn 1 and `stop` is called during the wait, the turn is 2 and no
    // listening begins.
    if (turn !== this.turn) return;
    connection.requireActive();
    const Recognition = findConstructor();
    if (testCommands.isUnderTest) this.current = this.waitForCommand();
    else if (Recognition) this.current = this.listen(new Recognition(), locale, isLocal);
    else setTimeout(() => this.emit('error', { code: LASTING, message: t(NONE_HERE) }));
  }

  /**
   * Lets the browser finish: results or an error can still follow from what was heard so far. To
   * drop them, use `destroy`.
   */
  async stop(): Promise<void> {
    this.turn++;
    this.current?.stop();
  }

  async destroy(): Promise<void> {
    this.turn++;
    this.current?.abort();
    this.current = undefined;
  }

  /** Nothing to do: `on` returns a function that removes the listener. */
  async removeListeners(): Promise<void> {}

  /**
   * Attaches the handlers, starts the recognition and returns the handle that is kept in
   * `current`.
   */
  private listen(recognition: SpeechRecognition, locale: string, isLocal: boolean): Listening {
    // Results, an error and the end can all arrive for one utterance. The first of them is emitted
    // and sets this; the others are dropped.
    let answered = false;
    const answer = <Name extends 'results' | 'error'>(event: Name, payload: RecogniserEvents[Name]) => {
      if (answered) return;
      answered = true;
      this.emit(event, payload);
    };
    recognition.lang = locale;
    recognition.processLocally = isLocal;
    recognition.interimResults = true;
    recognition.maxAlternatives = 5;
    recognition.onspeechstart = () => this.emit('speechStart', undefined);
    recognition.onspeechend = () => this.emit('speechEnd', undefined);
    recognition.onresult = ({ results }) => {
      const heard = [...results];
      const first = (result: SpeechRecognitionResult) => result[0]?.transcript ?? '';
      // As long as one part is open, the best guesses of all parts are joined into a single text:
      // `good ` and `mor` give `good mor`.
      if (!heard.every((result) => result.isFinal)) return this.emit('partialResults', [heard.map(first).join('')]);
      this.emit('speechRecognised', undefined);
      const last = heard.at(-1);
      // Alternatives are offered for the last part only, each with the best guesses of the earlier
      // parts before it. `good ` followed by `day` or `bye` gives `good day` and `good bye`.
      const before = heard.slice(0, -1).map(first).join('');
      answer('results', last ? [...last].map(({ transcript }) => before + transcript) : []);
    };
    recognition.onerror = ({ error }) => {
      // `network` has a reason and gives code 5 with a translated text. `no-speech` has none and
      // gives code 7 with its own name as the message.
      const reason = REASONS[error];
      answer('error', { code: reason ? LASTING : PASSING, message: reason ? t(reason) : error });
    };
    // Browsers report an end after results and errors too. It becomes an error only if neither
    // came before.
    recognition.onend = () => answer('error', { code: PASSING, message: 'Nothing was heard.' });
    recognition.start();
    return {
      stop: () => recognition.stop(),
      abort() {
        // Must come before the abort, whose `onerror` or `onend` would otherwise be emitted as an
        // error.
        answered = true;
        recognition.abort();
      },
    };
  }

  /** In tests the control port sends what the user says. */
  private waitForCommand(): Listening {
    // Takes a single command: the listener is removed before anything is emitted. The events then
    // come in the order of a real utterance, with `partial` as the interim texts.
    const stopWaiting = testCommands.on('say', ([text, { partial = [] } = {}]) => {
      stopWaiting();
      this.emit('speechStart', undefined);
      for (const heard of partial) this.emit('partialResults', [heard]);
      this.emit('speechEnd', undefined);
      this.emit('speechRecognised', undefined);
      this.emit('results', [text]);
    });
    // Nothing has been heard while this waits, so both simply end the waiting, without results or
    // an error.
    return { stop: stopWaiting, abort: stopWaiting };
  }
}

export const recogniser: Recogniser = new BrowserRecogniser();
