import { createStore } from 'zustand/vanilla';
import { t } from '../../../i18n/translation.ts';
import { tell, translateError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { LatestResource } from '../../utils/LatestResource.ts';
import { openSpeechInput, type SpeechInput } from '../openSpeechInput.ts';
import { spokenWords } from '../STTService.ts';

/** People often release the button before they have finished the last word. */
const STOP_AFTER_MS = 1000;

/** Transcribes speech while a button is held. */
export class Dictation {
  readonly state = createStore<{ status: string; isReady: boolean }>(() => ({ status: '', isReady: false }));
  private readonly speechInput = new LatestResource<SpeechInput>();
  private isHeld = false;
  /** True from a press until its last word. Other texts are ignored, because the recogniser is shared. */
  private isListening = false;
  private collected = '';
  private stopping: ReturnType<typeof setTimeout> | undefined;

  /** `onText` gets the whole text since the button was pressed. */
  constructor(private readonly onText: (text: string) => void) {}

  /** Opens a new recogniser for this language. */
  async open(language: string): Promise<void> {
    this.endPress();
    this.state.setState({ status: 'Initializing speech-to-text...', isReady: false });
    const open = () =>
      openSpeechInput(language, (recogniser) => [
        recogniser.onRecognisedSpeech((text) => this.addText(text)),
        recogniser.onFailure(() => this.endPress()),
      ]);
    try {
      if (await this.speechInput.replace(open)) this.state.setState({ status: '', isReady: true });
    } catch (error) {
      const reason = translateError(error);
      this.state.setState({ status: t('Failed to initialize STT: {{reason}}', { reason }) });
    }
  }

  async press(): Promise<void> {
    this.endPress();
    this.isHeld = true;
    this.isListening = true;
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
      tell('Error recognising voice', messageOf(error));
    }
  }

  private addText(text: string): void {
    if (!this.isListening) return;
    const words = spokenWords(text);
    if (words) {
      this.collected = `${this.collected} ${words}`.trim();
      this.onText(this.collected);
    }
    // The device's own recogniser must be started again after each utterance.
    if (this.isHeld) void this.listen();
    else this.state.setState({ status: '' });
  }

  private async stop(): Promise<void> {
    const recogniser = this.speechInput.current?.recogniser;
    await recogniser?.stopRecognisingVoice();
    // Otherwise the last words are still missing.
    if (!this.isHeld && !recogniser?.isPartialSpeechRecognised()) this.endPress();
  }

  private endPress(): void {
    clearTimeout(this.stopping);
    this.isHeld = false;
    this.isListening = false;
    this.collected = '';
    if (this.state.getState().isReady) this.state.setState({ status: '' });
  }
}
