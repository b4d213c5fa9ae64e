import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import type { TTSType, TTSVoice } from '../../../models/TTSVoices.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { isFound } from '../../utils/text.ts';
import { toggled } from '../../utils/values.ts';
import { TTSService } from '../TTSService.ts';
import { catalogueVoices, SECTIONS, type SectionDefinition } from './voiceSections.ts';

export interface VoiceSection extends Pick<SectionDefinition, 'type' | 'enabledApp' | 'title' | 'subTitle'> {
  voices: readonly TTSVoice[];
  /** Those whose model isn't there, because nobody offers it. */
  missing: readonly TTSVoice[];
  error?: string;
}

interface VoicePickerState {
  /** More sections may come. */
  isLoading: boolean;
  sections: readonly VoiceSection[];
  searchText: string;
  sampleText: string;
  /** Whose preview is heard, or on its way. */
  playing?: TTSVoice;
  /** By title: sections of one title open and close together. */
  collapsedTitles: readonly string[];
}

/** Every voice that the user can choose, and a preview of each. `t` translates. */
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
    private readonly t: (text: string) => string,
    /** Only the voices of this engine. */
    private readonly filter?: TTSType,
  ) {}

  /** Each section shows as soon as it is there: the last one waits for a server. */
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
      tellError(error, this.t);
    } finally {
      show({ isLoading: false });
    }
  }

  private async loadSection({ load, ...definition }: SectionDefinition): Promise<VoiceSection> {
    const { data: voices = [], error } = load ? await load(this.t) : { data: catalogueVoices(definition.type) };
    return { ...definition, voices, error, missing: await findMissing(voices) };
  }

  toggleSection(title: string): void {
    this.state.setState(({ collapsedTitles }) => ({ collapsedTitles: toggled(collapsedTitles, title) }));
  }

  /** One at a time. It plays to its end, whatever becomes of the picker. */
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
      tell(this.t('Playback Error'), messageOf(error));
    }
  }
}

/** Many voices may share a model. */
async function findMissing(voices: readonly TTSVoice[]): Promise<TTSVoice[]> {
  const files = new Map(
    voices.flatMap(({ modelDir, modelName }) => (modelDir ? [[modelDir, `${modelDir}/${modelName}`]] : [])),
  );
  const gone = await Promise.all(
    [...files].map(async ([folder, file]) => ((await phone.files.exists(file)) ? [] : [folder])),
  );
  return voices.filter(({ modelDir }) => modelDir && gone.flat().includes(modelDir));
}

/** What the list shows for a search: names and tags count as they are stored. */
export function searchVoices(sections: readonly VoiceSection[], searchText: string): readonly VoiceSection[] {
  if (!searchText) return sections;
  return sections
    .map((section) => ({
      ...section,
      voices: section.voices.filter(({ name, tags }) => isFound(searchText, name, ...tags)),
    }))
    .filter(({ voices }) => voices.length > 0);
}
