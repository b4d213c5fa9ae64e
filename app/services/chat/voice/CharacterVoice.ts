import { phone } from '../../../../phone/ports/phone.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { SentenceAggregator } from '../../voice/SentenceAggregator.ts';
import { TTSService } from '../../voice/TTSService.ts';
import { splitMessage } from '../turns/splitMessage.ts';

interface Options {
  /** A character without a voice speaks with one of the cloud service, if the engine belongs to that. */
  prefersCloudVoice: boolean;
  /** A character without a voice speaks with the user's default voice. */
  usesDefaultVoice: boolean;
  /** Of the replies, if it isn't the user's. */
  language?(): string | undefined;
  /** Replies begin inside a reasoning section. */
  beginsInThought?(): boolean;
  onSpeaking(isSpeaking: boolean): void;
  /** All text has been spoken. */
  onSilence(): void;
  /** Speech was stopped from outside, such as by unplugging the headphones. */
  onSilenced?(): void;
  onFailure(error: unknown): void;
}

/** Speaks for one character: whole messages, and replies while they are being written. */
export class CharacterVoice {
  private opening: Promise<void> | undefined;
  private service: TTSService | undefined;
  private hasFailed = false;
  /** Waiting until the speech service is ready. */
  private pending: ((service: TTSService) => void)[] = [];
  private sentenceOptions = { minSentenceLength: 0, removeAsteriskContent: false };
  /** Of the reply that is being written. `followed`: how many characters of it were added. */
  private sentences: SentenceAggregator | undefined;
  private followed = 0;
  private isStopped = false;
  /** The number of replies that are being translated, and the last, incomplete sentence of the translation. */
  private translating = 0;
  private openSentence = '';
  private readonly stopListening = phone.player.on('silenced', () => {
    if (this.isSilent) return;
    this.stopSpeaking();
    this.on.onSilenced?.();
  });

  constructor(
    private readonly character: Character,
    private readonly on: Options,
  ) {}

  /** Only the first call has an effect, also after a failure. */
  open(): Promise<void> {
    this.opening ??= this.make().catch((error) => {
      this.hasFailed = true;
      this.pending = [];
      this.on.onFailure(error);
      this.on.onSilence();
    });
    return this.opening;
  }

  get isSilent(): boolean {
    return !this.pending.length && !this.translating && (this.service?.isIdle ?? true);
  }

  beginTurn(): void {
    this.isStopped = false;
    this.forgetReply();
  }

  /** For translated replies. The last sentence is incomplete until the whole reply is translated. */
  addSentence(sentence: string, isComplete: boolean): void {
    if (!isComplete) this.openSentence = sentence;
    else if (!this.isStopped) this.whenOpen((service) => service.queueTTS(sentence));
  }

  /** Sentence by sentence, so that a long message begins at once. Reasoning and requests aren't spoken. */
  speakMessage(message: string): void {
    const { text } = splitMessage(message);
    this.whenOpen((service) => {
      const speak = (options = this.sentenceOptions) => {
        const sentences = this.newSentences(service, options);
        sentences.addFragment(text);
        sentences.flush();
      };
      speak();
      // The message consists of actions only.
      if (service.isIdle) speak({ ...this.sentenceOptions, removeAsteriskContent: false });
    });
  }

  /** `reply`: the text so far. The part before `start` isn't spoken. */
  follow(reply: string, start = 0): void {
    if (this.service) this.addText(this.service, reply, start, true);
    else this.open();
  }

  /** Speaks the rest of the reply. `translated`: settled when the translation is complete. */
  endReply(reply: string, start = 0, translated?: Promise<void>): void {
    if (translated) {
      this.translating++;
      translated.then(() => this.endTranslation());
      return;
    }
    this.whenOpen((service) => {
      this.addText(service, reply, start, false);
      this.sentences?.flush();
      this.forgetReply();
    });
  }

  /** Until the next turn begins. */
  stopSpeaking(): void {
    this.isStopped = true;
    this.pending = [];
    this.openSentence = '';
    this.forgetReply();
    this.service?.stopAndClearQueue();
  }

  async dispose(): Promise<void> {
    this.stopListening();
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
      this.pending.push(step);
      this.open();
    }
  }

  private addText(service: TTSService, reply: string, start: number, isGrowing: boolean): void {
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
    const { tags } = character.charCard.data;
    const service = await TTSService.createInstance(voice, on.prefersCloudVoice, tags, on.language?.());
    service.onSpeechStart(() => on.onSpeaking(true));
    service.onSpeechEnd(() => on.onSpeaking(false));
    service.onTtsQueueFinished(() => on.onSilence());
    this.service = service;
    for (const step of this.pending.splice(0)) step(service);
    // The text may have contained no words.
    if (service.isIdle) on.onSilence();
  }
}
