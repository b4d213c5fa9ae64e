import { phone } from '../../../../phone/ports/phone.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { SentenceAggregator } from '../../voice/SentenceAggregator.ts';
import { TTSService } from '../../voice/TTSService.ts';
import { splitMessage } from '../turns/splitMessage.ts';

interface Options {
  /** Without a voice of its own, a character of the vendor's cloud speaks with one from there. */
  prefersCloudVoice: boolean;
  /** The user's standard voice stands in for the character's own. */
  usesDefaultVoice: boolean;
  /** Replies begin inside a reasoning section. */
  beginsInThought?(): boolean;
  onSpeaking(isSpeaking: boolean): void;
  /** Everything has been spoken. */
  onSilence(): void;
  /** The user has silenced it from outside, as by pulling out his headphones: nobody else should hear the rest. */
  onSilenced?(): void;
  onFailure(error: unknown): void;
}

/** One character speaks: whole messages, and replies while they are being written. */
export class CharacterVoice {
  private opening: Promise<void> | undefined;
  private service: TTSService | undefined;
  private hasFailed = false;
  /** What is to be spoken as soon as the voice is there. */
  private early: ((service: TTSService) => void)[] = [];
  private sentenceOptions = { minSentenceLength: 0, removeAsteriskContent: false };
  /** Of the reply that is being written, and how much of it they have. */
  private sentences: SentenceAggregator | undefined;
  private followed = 0;
  private isStopped = false;
  /** Replies that are still being translated, and the last sentence of what there is of them. */
  private translating = 0;
  private openSentence = '';
  private readonly ignoreHeadphones = phone.player.on('silenced', () => {
    if (this.isSilent) return;
    this.stopSpeaking();
    this.on.onSilenced?.();
  });

  constructor(
    private readonly character: Character,
    private readonly on: Options,
  ) {}

  /** Once: a voice that can't be had stays silent. */
  open(): Promise<void> {
    this.opening ??= this.make().catch((error) => {
      this.hasFailed = true;
      this.early = [];
      this.on.onFailure(error);
      this.on.onSilence();
    });
    return this.opening;
  }

  get isSilent(): boolean {
    return !this.early.length && !this.translating && (this.service?.isIdle ?? true);
  }

  /** What was still to be said of the last turn is forgotten. */
  beginTurn(): void {
    this.isStopped = false;
    this.forgetReply();
  }

  /** Of a translated reply. The last one is open until all is translated. */
  addSentence(sentence: string, isComplete: boolean): void {
    if (!isComplete) this.openSentence = sentence;
    else if (!this.isStopped) this.whenOpen((service) => service.queueTTS(sentence));
  }

  /** Sentence by sentence, so that a long one begins at once. What only the screen shows isn't spoken. */
  speakMessage(message: string): void {
    const { text } = splitMessage(message);
    this.whenOpen((service) => {
      const speak = (options = this.sentenceOptions) => {
        const sentences = this.newSentences(service, options);
        sentences.addFragment(text);
        sentences.flush();
      };
      speak();
      // It is nothing but actions, and the user wants to hear it.
      if (service.isIdle) speak({ ...this.sentenceOptions, removeAsteriskContent: false });
    });
  }

  /** The reply so far. What stands before `start` isn't spoken. */
  follow(reply: string, start = 0): void {
    if (this.service) this.takeIn(this.service, reply, start, true);
    else this.open();
  }

  /** What is left of the reply is a sentence. `translated`: settled when that is, too. */
  endReply(reply: string, start = 0, translated?: Promise<void>): void {
    if (translated) {
      this.translating++;
      translated.then(() => this.endTranslation());
      return;
    }
    this.whenOpen((service) => {
      this.takeIn(service, reply, start, false);
      this.sentences?.flush();
      this.forgetReply();
    });
  }

  /** Silence at once, for the rest of the turn. */
  stopSpeaking(): void {
    this.isStopped = true;
    this.early = [];
    this.openSentence = '';
    this.forgetReply();
    this.service?.stopAndClearQueue();
  }

  async dispose(): Promise<void> {
    this.ignoreHeadphones();
    this.stopSpeaking();
    await this.opening;
    await this.service?.dispose();
  }

  private endTranslation(): void {
    this.translating--;
    this.addSentence(this.openSentence, true);
    this.openSentence = '';
    if (this.isSilent) this.on.onSilence();
  }

  private whenOpen(step: (service: TTSService) => void): void {
    if (this.service) step(this.service);
    else if (!this.hasFailed) {
      this.early.push(step);
      this.open();
    }
  }

  private takeIn(service: TTSService, reply: string, start: number, isGrowing: boolean): void {
    if (this.isStopped) return;
    const words = (message: string) =>
      splitMessage(message, { isGrowing, startsWithThinking: this.on.beginsInThought?.() }).text.trimStart();
    if (!this.sentences) {
      this.sentences = this.newSentences(service);
      this.followed = words(reply.slice(0, start)).length;
    }
    const text = words(reply);
    this.sentences.addFragment(text.slice(this.followed));
    this.followed = Math.max(this.followed, text.length);
  }

  private forgetReply(): void {
    this.sentences = undefined;
  }

  private newSentences(service: TTSService, options = this.sentenceOptions): SentenceAggregator {
    return new SentenceAggregator((text) => service.queueTTS(text), options);
  }

  private async make(): Promise<void> {
    const { character, on } = this;
    const settings = await UserSettingsService.getMultipleSettings([
      UserSettingKey.VOICE_CHAT_DEFAULT_VOICE_ID,
      UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS,
      UserSettingKey.VOICE_CHAT_REMOVE_ASTERISK_CONTENT,
    ]);
    this.sentenceOptions = {
      minSentenceLength: settings[UserSettingKey.VOICE_CHAT_TTS_MIN_CHARS],
      removeAsteriskContent: settings[UserSettingKey.VOICE_CHAT_REMOVE_ASTERISK_CONTENT],
    };
    const standard = on.usesDefaultVoice ? settings[UserSettingKey.VOICE_CHAT_DEFAULT_VOICE_ID] : null;
    const voice = await TTSService.parseVoiceId(character.voiceId || standard);
    const service = await TTSService.createInstance(voice, on.prefersCloudVoice, character.charCard.data.tags);
    service.onSpeechStart(() => on.onSpeaking(true));
    service.onSpeechEnd(() => on.onSpeaking(false));
    service.onTtsQueueFinished(() => on.onSilence());
    this.service = service;
    for (const step of this.early.splice(0)) step(service);
    // Nothing of it may have been a word.
    if (service.isIdle) on.onSilence();
  }
}
