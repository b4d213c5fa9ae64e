import { usersLanguage } from '../../../i18n/translation.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { openSpeechInput, type SpeechInput } from '../../voice/openSpeechInput.ts';
import { listensAtOnce, type STTService, spokenWords } from '../../voice/STTService.ts';
import type { SessionCore } from '../session/SessionCore.ts';
import { isModelsTurn } from '../turns/ChatPhase.ts';
import { beginsInThought } from '../turns/splitMessage.ts';
import { CharacterVoice } from './CharacterVoice.ts';
import { SilencePrompt } from './SilencePrompt.ts';
import type { VoiceState } from './VoiceState.ts';

/** The header has faded out by then. */
const START_AFTER_MS = 300;
/** So the recogniser doesn't hear the end of the character's speech. */
const LISTEN_AFTER_MS = 1000;
/** The recogniser may need this time for the last words. */
const SEND_AFTER_MS = 1000;
const PAUSED = 'Voice chat paused';

export interface TalkingChat {
  sendMessage(text: string): Promise<void>;
  stopGenerating(): Promise<void>;
  breakSilence(prompt: string): Promise<void>;
  setInput(text: string): void;
}

const isOfCloud = ({ state }: SessionCore): boolean => state.inferenceSettings.type === 'veyra-cloud';

/** Voice chat, push to talk, and spoken replies. */
export class ChatVoice {
  private voice: CharacterVoice;
  private hasCloudEngine: boolean;
  private speechInput: SpeechInput | undefined;
  private opening: Promise<void> | undefined;
  /** Recognised text is used. After a pause, a late text is ignored. */
  private isListenedTo = false;
  private collected = '';
  /** The recognised words that the message field shows. */
  private typed = '';
  /** The talk button is pressed. */
  private isHeld = false;
  /** The next step of the conversation. */
  private timer: ReturnType<typeof setTimeout> | undefined;
  private attempt = 0;
  /** Listening starts when all text has been spoken. */
  private listensNext = false;

  private static lastListenFailed = false;

  private constructor(
    private readonly core: SessionCore,
    private readonly chat: TalkingChat,
    private readonly silence: SilencePrompt,
  ) {
    this.hasCloudEngine = isOfCloud(core);
    this.voice = this.makeVoice();
  }

  private makeVoice(): CharacterVoice {
    const { core } = this;
    const { rules, params } = core;
    return new CharacterVoice(params.character, {
      prefersCloudVoice: this.hasCloudEngine,
      usesDefaultVoice: rules.usesDefaultVoice,
      language: () => core.translation?.toLang,
      beginsInThought: () => beginsInThought(core.state.inferenceSettings),
      onSpeaking: (isSpeaking) => core.set({ isSpeaking }),
      onSilence: () => this.listenOnceSilent(),
      onSilenced: () => this.state.isOn && this.interrupt().catch(console.warn),
      onFailure: (error) => core.alert('Error setting up TTS', error),
    });
  }

  static async createInstance(core: SessionCore, chat: TalkingChat): Promise<ChatVoice> {
    const settings = await UserSettingsService.getMultipleSettings([
      UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT,
      UserSettingKey.VOICE_CHAT_IDLE_PROMPT,
    ]);
    const seconds = core.rules.breaksSilence ? settings[UserSettingKey.VOICE_CHAT_IDLE_TIMEOUT] : 0;
    const prompt = settings[UserSettingKey.VOICE_CHAT_IDLE_PROMPT];
    const silence = new SilencePrompt(
      { seconds, prompt },
      () => voice.isHeld || Boolean(voice.recogniser?.isPartialSpeechRecognised() || voice.recogniser?.isPaused),
      (text) => chat.breakSilence(text).catch(console.error),
    );
    const voice = new ChatVoice(core, chat, silence);
    return voice;
  }

  // Called by the chat.

  /** A character without a voice of its own has one of Veyra Cloud only as long as the cloud also answers. */
  followEngine(): void {
    if (isOfCloud(this.core) === this.hasCloudEngine) return;
    this.hasCloudEngine = isOfCloud(this.core);
    const { voice } = this;
    this.voice = this.makeVoice();
    voice.dispose().catch(console.warn);
  }

  beginModelsTurn(): void {
    this.silence.stop();
    this.voice.beginTurn();
    this.stopListening();
  }

  /** `reply`: the text so far. The part before `start` belongs to the reply that is continued. */
  follow(reply: string, start: number): void {
    if (this.isSpeechOn()) this.voice.follow(reply, start);
  }

  /** For translated replies. */
  addSentence(sentence: string, isComplete: boolean): void {
    if (this.isSpeechOn()) this.voice.addSentence(sentence, isComplete);
  }

  /** `translated`: settled when the translation is complete. */
  endReply(reply: string, start: number, translated?: Promise<void>): void {
    if (this.isSpeechOn()) this.voice.endReply(reply, start, translated);
  }

  beginUsersTurn(): void {
    this.listensNext = this.state.isOn && !this.state.isPaused && !this.state.isListening;
    this.listenOnceSilent();
  }

  get isSilent(): boolean {
    return this.voice.isSilent;
  }

  /** Until the next turn begins. Voice chat continues with listening. */
  stopSpeaking(): void {
    this.voice.stopSpeaking();
    this.listenOnceSilent();
  }

  async dispose(): Promise<void> {
    this.cancelStep();
    this.silence.stop();
    await Promise.all([this.voice.dispose(), this.closeRecogniser()]);
  }

  // Called by the screen.

  /** `isAsked`: the user has asked for it, and hears of failures. */
  startVoiceChat(isAsked = true): void {
    this.stopSpeaking();
    this.set({ isOn: true, isPaused: false, status: 'Initialising voice chat...' });
    if (this.isSpeechOn()) this.voice.open();
    this.after(START_AFTER_MS, () => this.startListening(isAsked));
  }

  /** When the screen opens. Not after a failure, nor with a question. */
  async startAutomatically(): Promise<void> {
    if (ChatVoice.lastListenFailed || !(await listensAtOnce(this.language))) return;
    if (!this.core.isClosed) this.startVoiceChat(false);
  }

  /** After a reload of the chat. */
  restore(): void {
    const { isOn, isPaused } = this.state;
    if (isPaused) this.set({ status: PAUSED });
    else if (isOn) this.startVoiceChat();
  }

  async pauseVoiceChatMode(): Promise<void> {
    this.set({ isPaused: true, status: PAUSED });
    this.stopSpeaking();
    this.stopListening();
    if (isModelsTurn(this.core.state.phase)) await this.chat.stopGenerating();
  }

  async resumeVoiceChatMode(): Promise<void> {
    this.set({ isPaused: false, status: null });
    // Otherwise listening starts at the end of the model's turn.
    if (this.core.state.phase === "user's turn") await this.startListening();
  }

  async stopVoiceChatMode(): Promise<void> {
    this.silence.stop();
    const paused = this.pauseVoiceChatMode();
    this.set({ isOn: false, isPaused: false, status: null });
    await Promise.all([paused, this.opening]);
    // Push to talk needs it at once.
    if (!this.state.isOn && !this.state.isPushToTalk) await this.closeRecogniser();
  }

  async togglePushToTalkMode(): Promise<void> {
    const isPushToTalk = !this.state.isPushToTalk;
    this.set({ isPushToTalk });
    if (isPushToTalk) {
      if (!(await this.openRecogniser())) this.set({ isPushToTalk: false });
      return;
    }
    this.stopListening();
    if (this.isAwaited) this.beginUsersTurn();
  }

  /** The talk button is pressed: all that is said until its release becomes one message. */
  async holdToSpeak(): Promise<void> {
    this.isHeld = true;
    this.cancelStep();
    if (this.state.isListening) return;
    this.stopSpeaking();
    await this.startListening();
  }

  onStopHoldToContinueSpeaking(): void {
    if (!this.isHeld) return;
    this.isHeld = false;
    this.set({ status: 'Processing...' });
    if (!this.state.isOn) this.recogniser?.stopRecognisingVoice().catch(console.warn);
    this.after(SEND_AFTER_MS, () => {
      // The final text will come, and be sent then.
      if (this.recogniser?.isPartialSpeechRecognised()) return;
      if (this.collected) this.send();
      else if (this.state.isOn) this.set({ status: 'Listening...' });
      else this.stopListening();
    });
  }

  toggleTTSMode(): void {
    const speaksResponses = !this.state.speaksResponses;
    this.set({ speaksResponses });
    if (speaksResponses) this.voice.open();
    else this.stopSpeaking();
  }

  /** Stops other speech. Voice chat continues after the message. */
  speak(message: string): void {
    const { isAwaited } = this;
    this.stopSpeaking();
    if (isAwaited) this.stopListening();
    this.voice.speakMessage(message);
    if (isAwaited) this.beginUsersTurn();
  }

  /** What the user speaks in this chat. */
  private get language(): string {
    return this.core.translation?.fromLang ?? usersLanguage();
  }

  private get recogniser(): STTService | undefined {
    return this.speechInput?.recogniser;
  }

  private get state(): VoiceState {
    return this.core.state.voice;
  }

  private set(changes: Partial<VoiceState>): void {
    this.core.set({ voice: { ...this.state, ...changes } });
  }

  private isSpeechOn(): boolean {
    const { isOn, isPaused, speaksResponses } = this.state;
    return !isPaused && (speaksResponses || (isOn && this.core.rules.speaksInVoiceChat));
  }

  /** It is the user's turn in a voice chat. */
  private get isAwaited(): boolean {
    const { isOn, isPaused } = this.state;
    return isOn && !isPaused && this.core.state.phase === "user's turn";
  }

  private listenOnceSilent(): void {
    if (!this.listensNext || !this.voice.isSilent) return;
    this.after(this.isSpeechOn() ? LISTEN_AFTER_MS : 0, () => this.startListening());
  }

  private after(ms: number, step: () => unknown): void {
    this.cancelStep();
    this.timer = setTimeout(step, ms);
  }

  private cancelStep(): void {
    clearTimeout(this.timer);
    this.attempt++;
    this.listensNext = false;
  }

  private async startListening(isAsked = true): Promise<void> {
    this.cancelStep();
    const { attempt } = this;
    const recogniser = await this.openRecogniser(isAsked);
    if (attempt !== this.attempt) return;
    try {
      this.isListenedTo = true;
      await recogniser?.startRecognisingVoice(isAsked);
      if (attempt !== this.attempt) return;
      if (recogniser) {
        ChatVoice.lastListenFailed = false;
        this.set({ isListening: true, status: 'Listening...' });
        if (this.state.isOn) this.silence.start();
        return;
      }
    } catch (error) {
      if (isAsked) this.core.alert('Error recognising voice', error);
    }
    this.giveUpListening();
  }

  /** The user can start it again. */
  private giveUpListening(): void {
    if (!this.core.isClosed) ChatVoice.lastListenFailed = true;
    const { isOn } = this.state;
    if (isOn) this.set(this.core.rules.pausesVoiceChat ? { isPaused: true } : { isOn: false });
    this.stopListening();
  }

  private interrupt(): Promise<void> {
    return this.core.rules.pausesVoiceChat ? this.pauseVoiceChatMode() : this.stopVoiceChatMode();
  }

  private stopListening(): void {
    const { isListenedTo, state } = this;
    this.cancelStep();
    this.isListenedTo = false;
    this.isHeld = false;
    this.collected = '';
    const status = state.isPaused ? PAUSED : null;
    if (state.isListening || state.status !== status) this.set({ isListening: false, status });
    if (isListenedTo) this.recogniser?.stopRecognisingVoice().catch(console.warn);
  }

  private onText(text: string): void {
    if (!this.isListenedTo) return;
    this.collected = `${this.collected} ${spokenWords(text)}`.trim();
    if (this.isHeld) this.startListening();
    else if (this.collected) this.send();
    else {
      this.type('');
      if (this.state.isOn) this.startListening();
      else this.stopListening();
    }
  }

  /** Replaces only words that were recognised, not those that the user has typed. */
  private type(heard: string): void {
    if (this.core.state.inputText === this.typed) this.chat.setInput(heard);
    this.typed = heard;
  }

  private send(): void {
    const { collected } = this;
    this.stopListening();
    this.type('');
    this.chat.sendMessage(collected).catch(console.error);
  }

  /** Undefined after a failure: the user has been told, if he has asked for it. */
  private async openRecogniser(isAsked = true): Promise<STTService | undefined> {
    this.opening ??= this.recogniser ? undefined : this.makeRecogniser(isAsked);
    await this.opening;
    this.opening = undefined;
    return this.recogniser;
  }

  private async makeRecogniser(isAsked: boolean): Promise<void> {
    this.set({ status: 'Initialising speech-to-text...' });
    try {
      const speechInput = await openSpeechInput(this.language, (recogniser) => this.listenTo(recogniser));
      if (this.core.isClosed) await speechInput.dispose();
      else this.speechInput = speechInput;
    } catch (error) {
      if (isAsked) this.core.alert('Error initialising STT', error);
    }
    this.set({ status: this.state.isPaused ? PAUSED : null });
  }

  private listenTo(recogniser: STTService): (() => void)[] {
    const removals = [
      recogniser.onRecognisedSpeech((text) => this.onText(text)),
      recogniser.onFailure(({ isRefusal }) => {
        if (isRefusal && this.isListenedTo) this.stopVoiceChatMode().catch(console.warn);
        else if (this.isListenedTo) this.giveUpListening();
      }),
    ];
    if (this.core.rules.typesHeardWords) {
      removals.push(recogniser.onRecognisedPartialSpeech((text) => this.isListenedTo && this.type(text)));
    }
    return removals;
  }

  private async closeRecogniser(): Promise<void> {
    const { speechInput } = this;
    this.speechInput = undefined;
    await speechInput?.dispose();
  }
}
