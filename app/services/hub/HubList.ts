import { createStore } from 'zustand/vanilla';
import { phone } from '../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHARACTERS } from '../../config/channels.ts';
import { DEFAULT_PERSONA, type Persona } from '../../models/User.ts';
import { showsAdultContent } from '../characters/safeguard/adultContent.ts';
import { deviceEvents } from '../deviceEvents.ts';
import { UserSettingsService } from '../settings/UserSettingsService.ts';
import { tell } from '../utils/alerts.ts';
import { messageOf } from '../utils/errors.ts';
import { toggled } from '../utils/values.ts';
import { downloadHubCharacter } from './downloadHubCharacter.ts';
import type { HubCharacter } from './HubCharacter.ts';
import { countHubDownload, type HubSearch, readHubTags, searchHub } from './hubRequests.ts';

interface HubListState extends HubSearch {
  /** Whether the user may ask for adult characters at all. */
  offersNsfw: boolean;
  /** Of the page that shows. */
  characters: HubCharacter[];
  /** From 0. */
  page: number;
  pages: number;
  isLoading: boolean;
  /** Average colours by a picture's address. */
  colours: Readonly<Record<string, string>>;
  allTags: string[];
  areTagsLoading: boolean;
  selected: HubCharacter | null;
  /** Whom the characters' texts speak of. */
  user: Persona;
  /** `step` of 3 pictures. */
  download: { step: number; error?: string } | null;
}

const RELOAD_DELAY_MS = 500;
const UNKNOWN_COLOUR = '#228B22';

/** The characters that others have published, a page at a time. */
export class HubList {
  readonly state = createStore<HubListState>(() => ({
    terms: '',
    tags: [],
    sort: 'new',
    nsfw: false,
    offersNsfw: false,
    characters: [],
    page: 0,
    pages: 0,
    isLoading: false,
    colours: {},
    allTags: [],
    areTagsLoading: false,
    selected: null,
    user: DEFAULT_PERSONA,
    download: null,
  }));
  private newestSearch = 0;
  private reloadTimer: ReturnType<typeof setTimeout> | undefined;
  private stopDownload = () => {};

  /** Searches at once. Call what it gives when the list goes away. */
  begin(): () => void {
    void this.loadCharacters(0);
    UserSettingsService.getDefaultPersona().then((user) => this.state.setState({ user }), console.error);
    showsAdultContent().then((offersNsfw) => this.state.setState({ offersNsfw }), console.error);
    return () => {
      clearTimeout(this.reloadTimer);
      this.newestSearch += 1;
    };
  }

  /** Many changes in a row cost one search. */
  changeSearch(change: Partial<HubSearch>): void {
    this.state.setState(change);
    clearTimeout(this.reloadTimer);
    this.reloadTimer = setTimeout(() => void this.loadCharacters(0), RELOAD_DELAY_MS);
  }

  toggleTag(tag: string): void {
    this.changeSearch({ tags: toggled(this.state.getState().tags, tag) });
  }

  handlePageChange(page: number): void {
    if (page >= 0 && page < this.state.getState().pages) void this.loadCharacters(page);
  }

  /** The newest search wins; one that fails leaves the page as it was. */
  async loadCharacters(page: number): Promise<void> {
    this.newestSearch += 1;
    const search = this.newestSearch;
    const isNewest = () => search === this.newestSearch;
    this.state.setState({ isLoading: true });
    try {
      const nsfw = this.state.getState().nsfw && (await showsAdultContent());
      const found = await searchHub(page, { ...this.state.getState(), nsfw });
      if (!isNewest()) return;
      this.state.setState({ ...found, page, isLoading: false });
      await this.loadColours(found.characters, isNewest);
    } catch (error) {
      if (!isNewest()) return;
      console.error('The hub could not be searched:', messageOf(error));
      this.state.setState({ isLoading: false });
      tell('Error', 'Failed to fetch characters.');
    }
  }

  /** One after another: the pictures themselves come first. */
  private async loadColours(characters: HubCharacter[], isWanted: () => boolean): Promise<void> {
    for (const { imageUrl } of characters) {
      if (!isWanted()) return;
      if (!imageUrl || this.state.getState().colours[imageUrl]) continue;
      const colour = await phone.images.averageColour(imageUrl, UNKNOWN_COLOUR, imageUrl);
      this.state.setState(({ colours }) => ({ colours: { ...colours, [imageUrl]: colour } }));
    }
  }

  async fetchTags(): Promise<void> {
    const { allTags, areTagsLoading } = this.state.getState();
    if (allTags.length || areTagsLoading) return;
    this.state.setState({ areTagsLoading: true });
    try {
      this.state.setState({ allTags: await readHubTags(await showsAdultContent()) });
    } catch (error) {
      console.error("The hub's tags could not be read:", messageOf(error));
    } finally {
      this.state.setState({ areTagsLoading: false });
    }
  }

  select(selected: HubCharacter | null): void {
    this.state.setState({ selected });
  }

  /** The new character's row id; null when it was stopped, or after a failure, which shows until it is closed. */
  async downloadCharacter(character: HubCharacter): Promise<number | null> {
    if (this.state.getState().download) return null;
    this.state.setState({ selected: null, download: { step: 1 } });
    const stop = new AbortController();
    this.stopDownload = () => stop.abort();
    try {
      const id = await downloadHubCharacter(character, {
        signal: stop.signal,
        onStep: (step) => this.state.setState({ download: { step } }),
      });
      countHubDownload(character.id).catch(() => {});
      this.state.setState({ download: null });
      deviceEvents.emit(EVENT_REFRESH_CHARACTERS, undefined);
      return id;
    } catch (error) {
      this.state.setState(({ download }) => ({
        download: stop.signal.aborted ? null : { step: download?.step ?? 1, error: messageOf(error) },
      }));
      return null;
    }
  }

  /** One that still runs is given up. */
  closeDownload(): void {
    if (this.state.getState().download?.error === undefined) this.stopDownload();
    else this.state.setState({ download: null });
  }
}
