import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { isConfirmed, tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { LatestResource } from '../../utils/LatestResource.ts';
import { PersistentText } from '../../utils/PersistentText.ts';
import { openSpeechInput, type SpeechInput } from '../openSpeechInput.ts';

const READY = 'Press the microphone to start recording.';
const WAKE_LOCK = 'transcription';
const NATIVE =
  'This feature is not available in native mode. You must use a local model configured in the Voice Chat mini-app';

interface TranscriptionState {
  /** The kept transcript has been read. */
  isLoaded: boolean;
  status: string;
  /** The recogniser is ready. */
  isReady: boolean;
  /** The recogniser couldn't be opened. The user must change its settings first. */
  hasFailed: boolean;
  /** It is listening or reading a file. */
  isRecording: boolean;
  transcript: string;
  /** Text of the current utterance. */
  partial: string;
}

/** Transcribes what the user says, or an audio file. */
export class Transcription {
  readonly state = createStore<TranscriptionState>(() => ({
    isLoaded: false,
    status: 'Initialising speech-to-text...',
    isReady: false,
    hasFailed: false,
    isRecording: false,
    transcript: '',
    partial: '',
  }));
  private readonly speechInput = new LatestResource<SpeechInput>();
  private readonly savedText = new PersistentText('transcript');
  /** The device's own recogniser must be started again after each utterance. */
  private restartsAfterUtterance = false;
  /** Number of the latest start or stop. The results of earlier ones are ignored. */
  private turn = 0;
  private isReading = false;
  private isOpen = false;
  private language = '';

  /** Returns false if the user must choose another recogniser in the settings first. */
  async open(language: string): Promise<boolean> {
    this.isOpen = true;
    this.language = language;
    const transcript = await this.savedText.read().catch(() => '');
    this.state.setState({ transcript, isLoaded: true });
    // The screen was closed meanwhile.
    if (!this.isOpen) return true;
    await phone.awake.hold(WAKE_LOCK).catch(console.warn);
    try {
      if (await UserSettingsService.getSetting(UserSettingKey.VOICE_CHAT_USE_NATIVE)) {
        tell('Error', NATIVE);
        return false;
      }
      this.restartsAfterUtterance = !(await UserSettingsService.getEnabledApps()).includes('VoiceChatAppScreen');
      if (!this.isOpen) return true;
      if (await this.speechInput.replace(() => this.openSpeechInput()))
        this.state.setState({ status: READY, isReady: true });
    } catch (error) {
      this.state.setState({ status: 'Speech-to-text is not ready.', hasFailed: true });
      tell('Error', 'Failed to initialize speech-to-text service: {{error}}', { error });
    }
    return true;
  }

  async close(): Promise<void> {
    this.isOpen = false;
    await Promise.all([this.speechInput.release(), phone.awake.release(WAKE_LOCK), this.savedText.flush()]);
  }

  async clear(): Promise<void> {
    const question = 'What has been written down will be deleted.';
    const isWanted = isConfirmed('Clear', question, { text: 'Clear', style: 'destructive' });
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
      // Another press, or it didn't start.
      if (turn !== this.turn || this.state.getState().isRecording !== isRecording) return;
      this.state.setState(isRecording ? { status: 'Listening...', partial: '' } : { status: READY });
    } catch (error) {
      if (turn === this.turn) this.reset();
      tell('Error', messageOf(error));
    }
  }

  async processAudioFile(): Promise<void> {
    const recogniser = this.speechInput.current?.recogniser;
    if (!recogniser || this.state.getState().isRecording) return;
    try {
      const { files } = await phone.documents.pick();
      const [file] = files;
      if (!file) return;
      if (!/\.wav$/i.test(file.name))
        return tell('Invalid File', 'You must select a WAV file: {{file}}', { file: file.uri });
      this.turn++;
      this.state.setState({ isRecording: true, status: 'Processing audio file...' });
      this.isReading = true;
      await recogniser.startRecognisingAudioFile(file.uri);
    } catch (error) {
      this.reset();
      tell('Error', 'Failed to process audio file: {{error}}', { error });
    }
  }

  /** Reading a file can only be stopped by opening a new recogniser. */
  private async stopReading(): Promise<void> {
    this.isReading = false;
    await this.speechInput.replace(() => this.openSpeechInput());
  }

  private openSpeechInput(): Promise<SpeechInput> {
    return openSpeechInput(this.language, (recogniser) => [
      recogniser.onRecognisedSpeech((text) => {
        const { transcript, isRecording } = this.state.getState();
        this.write(`${transcript}\n\n${text}`.trim());
        if (isRecording && this.restartsAfterUtterance) recogniser.startRecognisingVoice().catch(() => this.reset());
      }),
      recogniser.onRecognisedPartialSpeech((text) => this.state.setState({ partial: text.toLowerCase() })),
      recogniser.onFailure(() => this.reset()),
      recogniser.onFileProcessingComplete(() => {
        // After an error the user has been told already.
        if (!this.state.getState().isRecording) return;
        this.isReading = false;
        this.state.setState({ isRecording: false, status: 'File processing complete!' });
        recogniser.stopRecognisingVoice().catch(console.warn);
      }),
    ]);
  }

  private write(transcript: string): void {
    this.state.setState({ transcript, partial: '' });
    this.savedText.save(transcript);
  }

  private reset(): void {
    this.isReading = false;
    this.state.setState({ isRecording: false, status: READY, partial: '' });
  }
}
