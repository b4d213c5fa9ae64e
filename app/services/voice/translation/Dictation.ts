import { createStore } from 'zustand/vanilla';
import { t } from '../../../i18n/translation.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { Held } from '../../utils/Held.ts';
import { openSpeechInput, type SpeechInput } from '../openSpeechInput.ts';
import { spokenWords } from '../STTService.ts';

/** The end of a word often comes after the finger has left the button. */
const STOP_AFTER_MS = 1000;

/** A button that is held writes down what is said meanwhile. */
export class Dictation {
  readonly state = createStore<{ status: string; isReady: boolean }>(() => ({ status: '', isReady: false }));
  private readonly speechInput = new Held<SpeechInput>();
  private isHeld = false;
  /** From a press to its last word: others may talk to the same recogniser. */
  private isHeard = false;
  private collected = '';
  private stopping: ReturnType<typeof setTimeout> | undefined;

  /** `onText` gets all that was said since the button was pressed. */
  constructor(private readonly onText: (text: string) => void) {}

  /** Makes the recogniser anew: the phone's own hears one language. */
  async open(language: string): Promise<void> {
    this.endPress();
    this.state.setState({ status: 'Initializing speech-to-text...', isReady: false });
    const open = () =>
      openSpeechInput(language, (recogniser) => [
        recogniser.onRecognisedSpeech((text) => this.hear(text)),
        recogniser.onFailure(() => this.endPress()),
      ]);
    try {
      if (await this.speechInput.replace(open)) this.state.setState({ status: '', isReady: true });
    } catch (error) {
      const reason = t(messageOf(error));
      this.state.setState({ status: t('Failed to initialize STT: {{reason}}', { reason }) });
    }
  }

  async press(): Promise<void> {
    this.endPress();
    this.isHeld = true;
    this.isHeard = true;
    this.state.setState({ status: 'Listening...' });
    await this.listen();
  }

  release(): void {
    if (!this.isHeld) return;
    this.isHeld = false;
    this.state.setState({ status: 'Processing...' });
    this.stopping = setTimeout(() => this.stop().catch(console.warn), STOP_AFTER_MS);
  }

  close(): Promise<void> {
    this.endPress();
    return this.speechInput.release();
  }

  private async listen(): Promise<void> {
    try {
      await this.speechInput.current?.recogniser.startRecognisingVoice();
    } catch (error) {
      this.endPress();
      tell(t('Error recognising voice'), t(messageOf(error)));
    }
  }

  private hear(text: string): void {
    if (!this.isHeard) return;
    const words = spokenWords(text);
    if (words) {
      this.collected = `${this.collected} ${words}`.trim();
      this.onText(this.collected);
    }
    // The phone's own recogniser hears one utterance.
    if (this.isHeld) void this.listen();
    else this.state.setState({ status: '' });
  }

  private async stop(): Promise<void> {
    const recogniser = this.speechInput.current?.recogniser;
    await recogniser?.stopRecognisingVoice();
    // Otherwise the last words are still to come.
    if (!this.isHeld && !recogniser?.isPartialSpeechRecognised()) this.endPress();
  }

  private endPress(): void {
    clearTimeout(this.stopping);
    this.isHeld = false;
    this.isHeard = false;
    this.collected = '';
    if (this.state.getState().isReady) this.state.setState({ status: '' });
  }
}
