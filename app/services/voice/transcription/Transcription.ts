import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { isConfirmed, tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { Held } from '../../utils/Held.ts';
import { KeptText } from '../../utils/KeptText.ts';
import { openSpeechInput, type SpeechInput } from '../openSpeechInput.ts';

const READY = 'Press the microphone to start recording.';
const AWAKE = 'transcription';
const NATIVE =
  'This feature is not available in native mode. You must use a local model configured in the Voice Chat mini-app';

interface TranscriptionState {
  status: string;
  /** There is a recogniser. */
  isReady: boolean;
  /** There will be none before the user has mended its settings. */
  hasFailed: boolean;
  /** Somebody speaks, or a file is read. */
  isRecording: boolean;
  transcript: string;
  /** What is being said just now. */
  partial: string;
}

/** Writes down what the user says, or what a file holds. `t` translates. */
export class Transcription {
  readonly state = createStore<TranscriptionState>(() => ({
    status: 'Initialising speech-to-text...',
    isReady: false,
    hasFailed: false,
    isRecording: false,
    transcript: '',
    partial: '',
  }));
  private readonly speechInput = new Held<SpeechInput>();
  private readonly kept = new KeptText('transcript');
  /** The phone's own recogniser hears one utterance, and then has to be started again. */
  private hearsOneUtterance = false;
  /** A start or stop that takes its time must not undo a later one. */
  private turn = 0;
  private isReading = false;
  private isOpen = false;
  private language = '';

  constructor(private readonly t: (text: string) => string) {}

  /** False: the recogniser must be chosen elsewhere first. */
  async open(language: string): Promise<boolean> {
    const { t } = this;
    this.isOpen = true;
    this.language = language;
    this.write(await this.kept.read().catch(() => ''));
    await phone.awake.hold(AWAKE).catch(console.warn);
    try {
      if (await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_USE_NATIVE)) {
        tell(t('Error'), t(NATIVE));
        return false;
      }
      this.hearsOneUtterance = !(await UserSettingsService.getEnabledApps()).includes('VoiceChatAppScreen');
      // Left meanwhile.
      if (!this.isOpen) return true;
      if (await this.speechInput.replace(() => this.openSpeechInput()))
        this.state.setState({ status: READY, isReady: true });
    } catch (error) {
      this.state.setState({ status: 'Speech-to-text is not ready.', hasFailed: true });
      tell(t('Error'), t('Failed to initialize speech-to-text service: ') + t(messageOf(error)));
    }
    return true;
  }

  async close(): Promise<void> {
    this.isOpen = false;
    await Promise.all([this.speechInput.release(), phone.awake.release(AWAKE), this.kept.flush()]);
  }

  async clear(): Promise<void> {
    const { t } = this;
    const question = t('What has been written down will be deleted.');
    const isWanted = isConfirmed(t('Clear'), question, { text: t('Clear'), style: 'destructive' });
    if (await isWanted) this.write('');
  }

  async toggleRecording(): Promise<void> {
    const recogniser = this.speechInput.current?.recogniser;
    if (!recogniser) return;
    const turn = ++this.turn;
    const isRecording = !this.state.getState().isRecording;
    this.state.setState({ isRecording });
    try {
      if (this.isReading) await this.stopReading();
      else if (isRecording) await recogniser.startRecognisingVoice();
      else await recogniser.stopRecognisingVoice();
      if (turn !== this.turn) return;
      this.state.setState(isRecording ? { status: 'Listening...', partial: '' } : { status: READY });
    } catch (error) {
      if (turn === this.turn) this.beReady();
      tell(this.t('Error'), messageOf(error));
    }
  }

  async processAudioFile(): Promise<void> {
    const recogniser = this.speechInput.current?.recogniser;
    if (!recogniser || this.state.getState().isRecording) return;
    try {
      const { files } = await phone.documents.pick();
      const [file] = files;
      if (!file) return;
      if (!/\.wav$/i.test(file.name)) return tell('Invalid File', `You must select a WAV file: ${file.uri}`);
      this.turn++;
      this.state.setState({ isRecording: true, status: 'Processing audio file...' });
      this.isReading = true;
      await recogniser.startRecognisingAudioFile(file.uri);
    } catch (error) {
      this.beReady();
      tell(this.t('Error'), this.t('Failed to process audio file: ') + messageOf(error));
    }
  }

  /** A file is read to its end, or until the recogniser goes. */
  private async stopReading(): Promise<void> {
    this.isReading = false;
    await this.speechInput.replace(() => this.openSpeechInput());
  }

  private openSpeechInput(): Promise<SpeechInput> {
    return openSpeechInput(this.language, (recogniser) => [
      recogniser.onRecognisedSpeech((text) => {
        const { transcript, isRecording } = this.state.getState();
        this.write(`${transcript}\n\n${text}`.trim());
        if (isRecording && this.hearsOneUtterance) recogniser.startRecognisingVoice().catch(() => this.beReady());
      }),
      recogniser.onRecognisedPartialSpeech((text) => this.state.setState({ partial: text.toLowerCase() })),
      recogniser.onFailure(() => this.beReady()),
      recogniser.onFileProcessingComplete(() => {
        // A file that broke off has been told of.
        if (!this.state.getState().isRecording) return;
        this.isReading = false;
        this.state.setState({ isRecording: false, status: 'File processing complete!' });
        recogniser.stopRecognisingVoice().catch(console.warn);
      }),
    ]);
  }

  private write(transcript: string): void {
    this.state.setState({ transcript, partial: '' });
    this.kept.keep(transcript);
  }

  private beReady(): void {
    this.isReading = false;
    this.state.setState({ isRecording: false, status: READY, partial: '' });
  }
}
