import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import type { TTSType, TTSVoice } from '../../../models/TTSVoices.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { matchesSearch } from '../../utils/text.ts';
import { toggled } from '../../utils/values.ts';
import { TTSService } from '../TTSService.ts';
import { catalogueVoices, SECTIONS, type SectionDefinition } from './voiceSections.ts';

export interface VoiceSection extends Pick<SectionDefinition, 'type' | 'enabledApp' | 'title' | 'subTitle'> {
  voices: readonly TTSVoice[];
  /** Voices that can't be used, because their model isn't installed. */
  missing: readonly TTSVoice[];
  error?: string;
}

interface VoicePickerState {
  /** More sections are being loaded. */
  isLoading: boolean;
  sections: readonly VoiceSection[];
  searchText: string;
  sampleText: string;
  /** The voice whose preview is playing or being generated. */
  playing?: TTSVoice;
  /** Titles of closed sections. Sections with the same title open and close together. */
  collapsedTitles: readonly string[];
}

/** Lists all available voices, and plays previews. */
export class VoicePicker {
  readonly state = createStore<VoicePickerState>(() => ({
    isLoading: true,
    sections: [],
    searchText: '',
    sampleText: "Hello. I'm your new friend, and I just learned how to speak!",
    collapsedTitles: [],
  }));
  private newestLoad = 0;

  constructor(
    /** Shows only voices of this type. */
    private readonly filter?: TTSType,
  ) {}

  /** Shows each section as soon as it is loaded, because the last one comes from a server. */
  async load(): Promise<void> {
    this.newestLoad += 1;
    const load = this.newestLoad;
    const show = (changes: Partial<VoicePickerState>) => load === this.newestLoad && this.state.setState(changes);
    show({ isLoading: true, sections: [] });
    try {
      const apps = await UserSettingsService.getEnabledApps();
      const sections: VoiceSection[] = [];
      for (const definition of SECTIONS) {
        const { type, enabledApp } = definition;
        if ((this.filter && this.filter !== type) || (enabledApp && !apps.includes(enabledApp))) continue;
        const section = await this.loadSection(definition);
        if (section.voices.length || section.error) sections.push(section);
        show({ sections: [...sections] });
      }
    } catch (error) {
      tellError(error);
    } finally {
      show({ isLoading: false });
    }
  }

  private async loadSection({ load, ...definition }: SectionDefinition): Promise<VoiceSection> {
    const { data: voices = [], error } = load ? await load() : { data: catalogueVoices(definition.type) };
    return { ...definition, voices, error, missing: await findMissing(voices) };
  }

  toggleSection(title: string): void {
    this.state.setState(({ collapsedTitles }) => ({ collapsedTitles: toggled(collapsedTitles, title) }));
  }

  /** Plays one preview at a time. It continues if the picker is closed. */
  async preview(voice: TTSVoice): Promise<void> {
    const { sampleText, playing } = this.state.getState();
    if (playing || !sampleText.trim()) return;
    this.state.setState({ playing: voice });
    const end = () => this.state.setState({ playing: undefined });
    try {
      const speech = await TTSService.createInstance(voice, false);
      speech.failureTitle = 'Playback Error';
      speech.onSpeechEnd(() => {
        end();
        speech.dispose().catch(console.error);
      });
      speech.generate(sampleText);
    } catch (error) {
      end();
      tell('Playback Error', messageOf(error));
    }
  }
}

/** Checks each model only once, because many voices share one. */
async function findMissing(voices: readonly TTSVoice[]): Promise<TTSVoice[]> {
  const files = new Map(
    voices.flatMap(({ modelDir, modelName }) => (modelDir ? [[modelDir, `${modelDir}/${modelName}`]] : [])),
  );
  const gone = await Promise.all(
    [...files].map(async ([folder, file]) => ((await phone.files.exists(file)) ? [] : [folder])),
  );
  return voices.filter(({ modelDir }) => modelDir && gone.flat().includes(modelDir));
}

/** The sections with the voices that match the search. It compares names and tags in English. */
export function searchVoices(sections: readonly VoiceSection[], searchText: string): readonly VoiceSection[] {
  if (!searchText) return sections;
  return sections
    .map((section) => ({
      ...section,
      voices: section.voices.filter(({ name, tags }) => matchesSearch(searchText, name, ...tags)),
    }))
    .filter(({ voices }) => voices.length > 0);
}
