import { createStore } from 'zustand/vanilla';
import type { Source } from '../../../../phone/ports/paths.ts';
import { phone } from '../../../../phone/ports/phone.ts';
import { t } from '../../../i18n/translation.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { isConfirmed, tell } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { LatestResource } from '../../utils/LatestResource.ts';
import { PersistentText } from '../../utils/PersistentText.ts';
import { openSpeechInput, type SpeechInput } from '../openSpeechInput.ts';
import { STTService } from '../STTService.ts';

const READY = 'Press the microphone to start recording.';
const UNFINISHED = "(The file wasn't read to its end.)";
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
  /** Ends the reading of an audio file. */
  private reading: AbortController | undefined;
  /** The transcript holds a part of an audio file, so far. */
  private isUnfinished = false;
  private isOpen = false;

  /** Returns false if the user must choose another recogniser in the settings first. */
  async open(language: string): Promise<boolean> {
    this.isOpen = true;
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
      if (await this.speechInput.replace(() => this.openSpeechInput(language)))
        this.state.setState({ status: READY, isReady: true });
    } catch (error) {
      this.state.setState({ status: 'Speech-to-text is not ready.', hasFailed: true });
      tell('Error', 'Failed to initialize speech-to-text service: {{error}}', { error });
    }
    return true;
  }

  async close(): Promise<void> {
    // Again, because the phone may have been out of reach at the last change.
    if (this.whole) this.savedText.save(this.whole);
    this.isOpen = false;
    this.reading?.abort();
    await Promise.all([this.speechInput.release(), phone.awake.release(WAKE_LOCK), this.savedText.flush()]);
  }

  async clear(): Promise<void> {
    const question = 'What has been written down will be deleted.';
    const isWanted = isConfirmed('Clear', question, { text: 'Clear', style: 'destructive' });
    if (await isWanted) this.change({ transcript: '', partial: '' });
  }

  async toggleRecording(): Promise<void> {
    if (this.reading) return this.reading.abort();
    const recogniser = this.speechInput.current?.recogniser;
    if (!recogniser) return;
    const turn = ++this.turn;
    const isRecording = !this.state.getState().isRecording;
    this.state.setState({ isRecording });
    try {
      if (isRecording) await recogniser.startRecognisingVoice();
      else await recogniser.stopRecognisingVoice();
      // Otherwise there was another press, or it didn't start.
      if (turn === this.turn) this.state.setState({ status: isRecording ? 'Listening...' : READY });
    } catch (error) {
      if (turn === this.turn) this.end(READY);
      tell('Error', messageOf(error));
    }
  }

  async processAudioFile(): Promise<void> {
    const { isReady, isRecording } = this.state.getState();
    if (!isReady || isRecording) return;
    try {
      const { files } = await phone.documents.pick();
      const [file] = files;
      if (!file || !this.isOpen || this.state.getState().isRecording) return;
      if (!/\.wav$/i.test(file.name))
        return tell('Invalid File', 'You must select a WAV file: {{file}}', { file: file.uri });
      await this.read(file.uri);
    } catch (error) {
      tell('Error', 'Failed to process audio file: {{error}}', { error });
    }
  }

  private async read(file: Source): Promise<void> {
    const reading = new AbortController();
    this.reading = reading;
    this.state.setState({ isRecording: true, status: 'Processing audio file...' });
    const listener = {
      onBegin: () => {
        this.isUnfinished = true;
        this.change({});
      },
      onPartial: (text: string) => this.showPartial(text),
      onFinal: (text: string) => this.addParagraph(text),
    };
    let status = READY;
    try {
      await STTService.recogniseAudioFile(file, listener, reading.signal);
      if (reading.signal.aborted) return;
      this.isUnfinished = false;
      status = 'File processing complete!';
    } finally {
      this.reading = undefined;
      this.end(status);
    }
  }

  private openSpeechInput(language: string): Promise<SpeechInput> {
    return openSpeechInput(language, (recogniser) => [
      recogniser.onRecognisedSpeech((text) => {
        this.addParagraph(text);
        if (this.state.getState().isRecording && this.restartsAfterUtterance)
          recogniser.startRecognisingVoice().catch(() => this.end(READY));
      }),
      recogniser.onRecognisedPartialSpeech((text) => this.showPartial(text)),
      recogniser.onInterruption(() => this.addParagraph('')),
      recogniser.onFailure(() => this.end(READY)),
    ]);
  }

  private showPartial(text: string): void {
    this.change({ partial: text.toLowerCase() });
  }

  /** Without a final text, the words that are shown stay. */
  private addParagraph(text: string): void {
    const { transcript, partial } = this.state.getState();
    this.change({ transcript: joined(transcript, text || partial), partial: '' });
  }

  /** Listening or reading has ended, for whatever reason. */
  private end(status: string): void {
    this.turn++;
    const transcript = this.whole;
    this.isUnfinished = false;
    this.change({ transcript, partial: '', isRecording: false, status });
  }

  /** The transcript as it stays if nothing more comes. */
  private get whole(): string {
    const { transcript, partial } = this.state.getState();
    return joined(transcript, partial, this.isUnfinished ? t(UNFINISHED) : '');
  }

  /** After a crash or a reload, nothing that was shown is missing. */
  private change(changes: Partial<TranscriptionState>): void {
    if (!this.isOpen) return;
    this.state.setState(changes);
    this.savedText.save(this.whole);
  }
}

const joined = (...paragraphs: string[]) =>
  paragraphs
    .map((text) => text.trim())
    .filter(Boolean)
    .join('\n\n');
