import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { Held } from '../../utils/Held.ts';
import { type Ears, openEars } from '../openEars.ts';

const READY = 'Press the microphone to start recording.';
const AWAKE = 'transcription';
const NATIVE =
  'This feature is not available in native mode. You must use a local model configured in the Voice Chat mini-app';

interface TranscriptionState {
  status: string;
  /** There is a recogniser. */
  isReady: boolean;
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
    isRecording: false,
    transcript: '',
    partial: '',
  }));
  private readonly ears = new Held<Ears>();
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
    await phone.awake.hold(AWAKE).catch(console.warn);
    try {
      if (await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_USE_NATIVE)) {
        tell(t('Error'), t(NATIVE));
        return false;
      }
      this.hearsOneUtterance = !(await UserSettingsService.getEnabledApps()).includes('VoiceChatAppScreen');
      // Left meanwhile.
      if (!this.isOpen) return true;
      if (await this.ears.replace(() => this.openEars())) this.state.setState({ status: READY, isReady: true });
    } catch (error) {
      tell(t('Error'), t('Failed to initialize speech-to-text service: ') + t(messageOf(error)));
    }
    return true;
  }

  async close(): Promise<void> {
    this.isOpen = false;
    await Promise.all([this.ears.release(), phone.awake.release(AWAKE)]);
  }

  async toggleRecording(): Promise<void> {
    const recogniser = this.ears.current?.recogniser;
    if (!recogniser) return;
    const turn = ++this.turn;
    const isRecording = !this.state.getState().isRecording;
    this.state.setState({ isRecording });
    try {
      if (this.isReading) await this.stopReading();
      else if (isRecording) await recogniser.startRecognisingVoice();
      else await recogniser.stopRecognisingVoice();
      if (turn !== this.turn) return;
      this.state.setState(isRecording ? { status: 'Listening...', transcript: '', partial: '' } : { status: READY });
    } catch (error) {
      if (turn === this.turn) this.beReady();
      tell(this.t('Error'), messageOf(error));
    }
  }

  async processAudioFile(): Promise<void> {
    const recogniser = this.ears.current?.recogniser;
    const { isRecording, transcript } = this.state.getState();
    if (!recogniser || isRecording) return;
    try {
      const { files } = await phone.documents.pick();
      const [file] = files;
      if (!file) return tell('Error', 'There was an error selecting the file.');
      if (!/\.wav$/i.test(file.name)) return tell('Invalid File', `You must select a WAV file: ${file.uri}`);
      this.turn++;
      this.state.setState({ isRecording: true, status: 'Processing audio file...', transcript: '', partial: '' });
      this.isReading = true;
      await recogniser.startRecognisingAudioFile(file.uri);
    } catch (error) {
      this.beReady();
      this.state.setState({ transcript });
      tell(this.t('Error'), this.t('Failed to process audio file: ') + messageOf(error));
    }
  }

  /** A file is read to its end, or until the recogniser goes. */
  private async stopReading(): Promise<void> {
    this.isReading = false;
    await this.ears.replace(() => this.openEars());
  }

  private openEars(): Promise<Ears> {
    return openEars(this.language, (recogniser) => [
      recogniser.onRecognisedSpeech((text) => {
        const { transcript, isRecording } = this.state.getState();
        this.state.setState({ transcript: `${transcript}\n\n${text}`.trim(), partial: '' });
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

  private beReady(): void {
    this.isReading = false;
    this.state.setState({ isRecording: false, status: READY, partial: '' });
  }
}
