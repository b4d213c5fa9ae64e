import { Emitter } from '../../../phone/ports/events.ts';
import { t } from '../../i18n/translation.ts';
import type { TTSVoice } from '../../models/TTSVoices.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { Talker } from './floor.ts';
import { mapElevenLabsVoiceToTTSVoice, mapNativeVoiceToTTSVoice } from './outsideVoices.ts';
import { parseVoiceId } from './parseVoiceId.ts';
import { speakableText } from './speakableText.ts';
import { chooseCloudVoice, openVoice } from './speaking/openVoice.ts';
import type { Voice } from './speaking/Voice.ts';
import { getVoiceId } from './voiceId.ts';

type Listener = () => void;

/** So many waiting texts are spoken as one. */
const TOGETHER = 2;

/**
 * Speaks texts in order, with one voice, for one chat, speaker or preview. Several of these don't disturb each other.
 * A text that can't be spoken counts as ended, and the user is told once.
 */
export class TTSService {
  static readonly parseVoiceId = parseVoiceId;
  static readonly getVoiceId = getVoiceId;
  static readonly mapNativeVoiceToTTSVoice = mapNativeVoiceToTTSVoice;
  static readonly mapElevenLabsVoiceToTTSVoice = mapElevenLabsVoiceToTTSVoice;

  private readonly events = new Emitter<{ start: undefined; end: undefined; queueFinished: undefined }>();
  private ttsQueue: string[] = [];
  /** Texts that have neither ended nor been stopped, by what stops them. */
  private readonly underway = new Map<AbortController, string>();
  /** The one that no other can follow yet. */
  private newest: AbortController | undefined;
  /** All that haven't ended, stopped ones too. */
  private readonly unended = new Set<Promise<void>>();
  private hasToldFailure = false;
  /** Of what the user reads when a text can't be spoken. */
  failureTitle = 'TTS Error';
  private readonly talker = new Talker({
    rest: () => this.rest(),
    goOn: () => {
      if (!this.isIdle) this.generateNext();
    },
  });

  private constructor(private readonly voice: Voice) {
    this.talker.join();
  }

  /**
   * Done when it can speak; fails with what the user should read. Without a voice it is the phone's own, or, for a
   * chat with the vendor's cloud, the cloud voice that fits the tags of the character's card.
   */
  static async createInstance(
    voice: TTSVoice | undefined,
    preferCloudVoice: boolean,
    tags: readonly string[] = [],
  ): Promise<TTSService> {
    return new TTSService(await openVoice(voice ?? (preferCloudVoice ? chooseCloudVoice(tags) : undefined)));
  }

  onSpeechStart(listener: Listener): void {
    this.events.on('start', listener);
  }

  /** Also for a text that failed or was stopped. */
  onSpeechEnd(listener: Listener): void {
    this.events.on('end', listener);
  }

  /** Everything has been spoken. Not after a stop, and not for texts without a letter: see `isIdle`. */
  onTtsQueueFinished(listener: Listener): void {
    this.events.on('queueFinished', listener);
  }

  /** Nothing is spoken or waits for it. */
  get isIdle(): boolean {
    return this.underway.size === 0 && this.ttsQueue.length === 0;
  }

  queueTTS(text: string): void {
    const spoken = speakableText(text);
    if (!spoken) return;
    this.ttsQueue.push(spoken);
    this.generateNext();
  }

  /** Speaks a text as it is, at once. */
  generate(text: string): void {
    if (!text) return;
    const utterance = this.speak(text).finally(() => this.unended.delete(utterance));
    this.unended.add(utterance);
  }

  /** Silence at once. */
  stopAndClearQueue(): void {
    this.ttsQueue = [];
    this.newest = undefined;
    for (const stopping of this.underway.keys()) stopping.abort();
    this.underway.clear();
  }

  async dispose(): Promise<void> {
    this.talker.leave();
    this.stopAndClearQueue();
    await Promise.all(this.unended);
    await this.voice.dispose?.();
  }

  /** What is cut short will be spoken again. */
  private rest(): void {
    const waiting = [...this.underway.values(), ...this.ttsQueue];
    this.stopAndClearQueue();
    this.ttsQueue = waiting;
  }

  private generateNext(): void {
    if (this.newest || this.talker.isResting) return;
    const text = this.ttsQueue.splice(0, TOGETHER).join(' ');
    if (text) this.generate(text);
    else if (this.underway.size === 0) this.events.emit('queueFinished', undefined);
  }

  private async speak(text: string): Promise<void> {
    const stopping = new AbortController();
    const { signal } = stopping;
    this.newest = stopping;
    this.underway.set(stopping, text);
    const goOn = () => {
      if (this.newest === stopping) this.newest = undefined;
      this.generateNext();
    };
    try {
      await this.voice.speak({
        text,
        signal,
        onStart: () => this.events.emit('start', undefined),
        onReadyForNext: () => this.newest === stopping && goOn(),
      });
      this.hasToldFailure = false;
    } catch (error) {
      if (!signal.aborted) this.tellFailure(error);
    }
    if (!signal.aborted) {
      this.underway.delete(stopping);
      goOn();
    }
    this.events.emit('end', undefined);
  }

  /** Whatever is wrong, the next sentences will most likely fail of it too. */
  private tellFailure(error: unknown): void {
    console.warn('A text was not spoken:', error);
    if (!this.hasToldFailure) tell(t(this.failureTitle), t(messageOf(error)));
    this.hasToldFailure = true;
  }
}
