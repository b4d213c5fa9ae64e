import { Emitter } from '../../../phone/ports/events.ts';
import type { TTSVoice } from '../../models/TTSVoices.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { AudioClient } from './audioFocus.ts';
import { mapElevenLabsVoiceToTTSVoice, mapNativeVoiceToTTSVoice } from './mapVoices.ts';
import { parseVoiceId } from './parseVoiceId.ts';
import { speakableText } from './speakableText.ts';
import { chooseCloudVoice, openVoice } from './speaking/openVoice.ts';
import type { Voice } from './speaking/Voice.ts';
import { getVoiceId } from './voiceId.ts';

type Listener = () => void;

/** Number of waiting texts that are spoken together. */
const BATCH_SIZE = 2;

/**
 * Speaks texts in order with one voice. Each chat, speaker or preview has its own instance. After an error the next
 * text is spoken, and the user sees only the first error.
 */
export class TTSService {
  static readonly parseVoiceId = parseVoiceId;
  static readonly getVoiceId = getVoiceId;
  static readonly mapNativeVoiceToTTSVoice = mapNativeVoiceToTTSVoice;
  static readonly mapElevenLabsVoiceToTTSVoice = mapElevenLabsVoiceToTTSVoice;

  private readonly events = new Emitter<{ start: undefined; end: undefined; queueFinished: undefined }>();
  private ttsQueue: string[] = [];
  /** Texts that are being generated or spoken, with the controllers that stop them. */
  private readonly activeTexts = new Map<AbortController, string>();
  /** The text that must make progress before the next one is generated. */
  private newest: AbortController | undefined;
  /** Unfinished utterances, including stopped ones. */
  private readonly unfinished = new Set<Promise<void>>();
  private hasToldFailure = false;
  /** Title of the error message. */
  failureTitle = 'TTS Error';
  private readonly audioClient = new AudioClient({
    pause: () => this.pause(),
    resume: () => {
      if (!this.isIdle) this.generateNext();
    },
  });

  private constructor(private readonly voice: Voice) {
    this.audioClient.register();
  }

  /**
   * Resolves when it is ready to speak. Errors have a message for the user. Without a voice it uses the device's
   * default voice for this language, or with `preferCloudVoice` the Veyra Cloud voice that matches the character's tags
   * best.
   */
  static async createInstance(
    voice: TTSVoice | undefined,
    preferCloudVoice: boolean,
    tags: readonly string[] = [],
    language?: string,
  ): Promise<TTSService> {
    return new TTSService(await openVoice(voice ?? (preferCloudVoice ? chooseCloudVoice(tags) : undefined), language));
  }

  onSpeechStart(listener: Listener): void {
    this.events.on('start', listener);
  }

  /** Also called for texts that failed or were stopped. */
  onSpeechEnd(listener: Listener): void {
    this.events.on('end', listener);
  }

  /** Called when all texts were spoken. Not called after a stop, or for texts without letters: see `isIdle`. */
  onTtsQueueFinished(listener: Listener): void {
    this.events.on('queueFinished', listener);
  }

  /** No text is being spoken or waiting. */
  get isIdle(): boolean {
    return this.activeTexts.size === 0 && this.ttsQueue.length === 0;
  }

  queueTTS(text: string): void {
    const spoken = speakableText(text);
    if (!spoken) return;
    this.ttsQueue.push(spoken);
    this.generateNext();
  }

  /** Speaks a text immediately and unchanged. */
  generate(text: string): void {
    if (!text) return;
    const utterance = this.speak(text).finally(() => this.unfinished.delete(utterance));
    this.unfinished.add(utterance);
  }

  /** Stops speaking immediately. */
  stopAndClearQueue(): void {
    this.ttsQueue = [];
    this.newest = undefined;
    for (const stopping of this.activeTexts.keys()) stopping.abort();
    this.activeTexts.clear();
  }

  async dispose(): Promise<void> {
    this.audioClient.unregister();
    this.stopAndClearQueue();
    await Promise.all(this.unfinished);
    await this.voice.dispose?.();
  }

  /** Interrupted texts are spoken again later. */
  private pause(): void {
    const waiting = [...this.activeTexts.values(), ...this.ttsQueue];
    this.stopAndClearQueue();
    this.ttsQueue = waiting;
  }

  private generateNext(): void {
    if (this.newest || this.audioClient.isPaused) return;
    const text = this.ttsQueue.splice(0, BATCH_SIZE).join(' ');
    if (text) this.generate(text);
    else if (this.activeTexts.size === 0) this.events.emit('queueFinished', undefined);
  }

  private async speak(text: string): Promise<void> {
    const stopping = new AbortController();
    const { signal } = stopping;
    this.newest = stopping;
    this.activeTexts.set(stopping, text);
    const continueQueue = () => {
      if (this.newest === stopping) this.newest = undefined;
      this.generateNext();
    };
    try {
      await this.voice.speak({
        text,
        signal,
        onStart: () => this.events.emit('start', undefined),
        onReadyForNext: () => this.newest === stopping && continueQueue(),
      });
      this.hasToldFailure = false;
    } catch (error) {
      if (!signal.aborted) this.tellFailure(error);
    }
    if (!signal.aborted) {
      this.activeTexts.delete(stopping);
      continueQueue();
    }
    this.events.emit('end', undefined);
  }

  /** Shows only the first of several errors, because the next sentences probably fail for the same reason. */
  private tellFailure(error: unknown): void {
    console.warn('A text was not spoken:', error);
    if (!this.hasToldFailure) tell(this.failureTitle, messageOf(error));
    this.hasToldFailure = true;
  }
}
