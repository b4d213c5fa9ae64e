import type { Character } from '../../../models/characters/Character.ts';
import { CharacterVoice } from '../voice/CharacterVoice.ts';

/** One voice for each character. Only one of them speaks at a time. */
export class SceneVoices {
  private readonly voices = new Map<string, CharacterVoice>();
  /** The voice and the text of the line that is being written. */
  private speaking: { voice: CharacterVoice; line: string } | undefined;

  constructor(private readonly onFailure: (error: unknown) => void) {}

  speak(speaker: Character, text: string): void {
    this.switchTo(speaker).speakMessage(text);
  }

  beginLine(speaker: Character): void {
    this.speaking = { voice: this.switchTo(speaker), line: '' };
  }

  follow(line: string): void {
    if (!this.speaking) return;
    this.speaking.line = line;
    this.speaking.voice.follow(line);
  }

  endLine(): void {
    this.speaking?.voice.endReply(this.speaking.line);
    this.speaking = undefined;
  }

  get areSilent(): boolean {
    return [...this.voices.values()].every((voice) => voice.isSilent);
  }

  stopSpeaking(): void {
    for (const voice of this.voices.values()) voice.stopSpeaking();
  }

  dispose(): void {
    for (const voice of this.voices.values()) voice.dispose().catch(console.warn);
    this.voices.clear();
    this.speaking = undefined;
  }

  /** Stops the other voices. */
  private switchTo(speaker: Character): CharacterVoice {
    this.stopSpeaking();
    const voice = this.voices.get(speaker.id) ?? this.make(speaker);
    voice.beginTurn();
    return voice;
  }

  private make(speaker: Character): CharacterVoice {
    const voice = new CharacterVoice(speaker, {
      prefersCloudVoice: false,
      usesDefaultVoice: false,
      onSpeaking: () => {},
      onSilence: () => {},
      onFailure: this.onFailure,
    });
    this.voices.set(speaker.id, voice);
    return voice;
  }
}
