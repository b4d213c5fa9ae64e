/*
 * Keeps the state of the character list and updates it when characters or settings change. Loading
 * fills two private fields, the offered characters and the stored order. Each update arranges them
 * into folders and derives the visible page from search, filters and page number. User actions
 * change one of these inputs and then update the page; changes to the order also go to the store.
 * Drags work on the full arrangement, so entries that a search, filter or page hides are not lost.
 */
import { createStore } from 'zustand/vanilla';
import { phone } from '../../../../phone/ports/phone.ts';
import { EVENT_REFRESH_CHARACTERS, EVENT_SETTING_CHANGED } from '../../../config/channels.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { DEFAULT_PERSONA, type Persona } from '../../../models/User.ts';
import { deviceEvents } from '../../deviceEvents.ts';
import { ENABLED_APPS_SETTING, type StartScreen, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { askForText, isConfirmed, tell, tellError } from '../../utils/alerts.ts';
import { messageOf } from '../../utils/errors.ts';
import { debounce, toggled } from '../../utils/values.ts';
import { readLibrary } from '../getAllCharacters.ts';
import { type CharacterFilters, NO_FILTERS, readFilters, saveFilters } from './CharacterFilters.ts';
import {
  arrange,
  type CharacterOrderEntry,
  type CharFolder,
  dissolveFolder,
  folderName,
  moveNextTo,
  nameOfNewFolder,
  orderOf,
  putTogether,
  renameFolder,
} from './characterOrder.ts';
import { type CharacterPage, pageOf, tagsOf } from './characterPage.ts';

const ORDER = 'character-order-settings';
/**
 * Waiting time after typing before the list is searched.
 */
const TYPING_MS = 100;
const { START_SCREEN, SHOW_NSFW, FAVOURITE_CHARACTERS_SETTING, HIDE_PRESET_CHARACTERS } = UserSettingKey;

/** Settings that this list depends on. */
const RELEVANT_SETTINGS: string[] = [START_SCREEN, SHOW_NSFW, HIDE_PRESET_CHARACTERS, ENABLED_APPS_SETTING];

interface CharacterListState extends CharacterPage {
  loading: boolean;
  search: string;
  filters: CharacterFilters;
  /** Ids. */
  favourites: readonly string[];
  /** Sorted and in lower case. Includes tags that only the filters still contain. */
  uniqueTags: readonly string[];
  /** Some characters are hidden because adult content is off. */
  hidesNsfw: boolean;
  startScreen: StartScreen;
  /** Their name replaces the placeholder in the characters' texts. */
  user: Persona;
}

/** The list of characters, with search, filters, folders and pages. */
export class CharacterList {
  readonly state = createStore<CharacterListState>(() => ({
    loading: true,
    entries: [],
    page: 0,
    totalPages: 1,
    search: '',
    filters: NO_FILTERS,
    favourites: [],
    uniqueTags: [],
    hidesNsfw: false,
    startScreen: 'welcome',
    user: DEFAULT_PERSONA,
  }));
  /**
   * The offered characters of all pages, before search and filters.
   */
  private characters: readonly Character[] = [];
  /**
   * Replaced by a new array on a change and not edited in place. `loadCharacters` relies on this
   * to notice a change by comparing references.
   */
  private order: readonly CharacterOrderEntry[] = [];
  /**
   * Number of the load that was started last. Loads can overlap, and older ones compare their own
   * number with it.
   */
  private newestLoad = 0;
  private readonly updateSoon = debounce(() => this.updatePage(), TYPING_MS);

  /** Loads the list, and updates it after changes until the returned function is called. */
  begin(): () => void {
    // The first load alone reads the stored filters. Later ones keep those in memory, which may be
    // newer than the store.
    void this.loadCharacters(readFilters());
    const endings = [
      deviceEvents.on(EVENT_REFRESH_CHARACTERS, () => void this.loadCharacters()),
      deviceEvents.on(EVENT_SETTING_CHANGED, (key) => {
        // Favourites are not among these settings, because `toggleFavouriteCharacter` updates the
        // state itself.
        if (RELEVANT_SETTINGS.includes(key)) void this.loadCharacters();
      }),
    ];
    return () => {
      for (const end of endings) end();
    };
  }

  async loadCharacters(filters?: Promise<CharacterFilters>): Promise<void> {
    this.newestLoad += 1;
    const load = this.newestLoad;
    try {
      // Remembered before the wait, to see afterwards whether the user changed the order in the
      // meantime.
      const previousOrder = this.order;
      const [settings, library, order, [{ persona }], stored] = await Promise.all([
        UserSettingsService.getMultipleSettings([START_SCREEN, FAVOURITE_CHARACTERS_SETTING]),
        readLibrary(),
        phone.store.get(ORDER),
        UserSettingsService.getInferenceSettings(),
        filters,
      ]);
      // Comes before the check for a newer load: that one brings no filters, so the stored ones
      // would be lost if this load was overtaken.
      if (stored) this.state.setState({ filters: stored });
      // A newer load has started, and its data must not be overwritten by this older one.
      if (load !== this.newestLoad) return;
      // Empty at the first load, when each character would count as new.
      const known = new Set(this.characters.map(({ id }) => id));
      // Clears the search, so that a new character is visible.
      if (known.size && library.offered.some(({ id }) => !known.has(id))) this.state.setState({ search: '' });
      this.characters = library.offered;
      // Otherwise the user has moved a card meanwhile.
      if (this.order === previousOrder) this.order = readOrder(order) ?? previousOrder;
      this.state.setState({
        user: persona,
        startScreen: settings[START_SCREEN],
        favourites: settings[FAVOURITE_CHARACTERS_SETTING],
        hidesNsfw: library.visible.length < library.everybody.length,
      });
      this.updatePage();
    } catch (error) {
      // Ends the loading state on failure too; characters from an earlier load stay on show.
      this.state.setState({ loading: false });
      tell('Failed to load characters', messageOf(error));
    }
  }

  /**
   * Derives the visible page from the characters, the order and the state. Call it after changing
   * one of them, since nothing else refreshes `entries`.
   */
  updatePage(): void {
    const { filters } = this.state.getState();
    const tags = new Set([...this.characters.flatMap(tagsOf), ...filters.tags]);
    this.state.setState((state) => ({
      ...pageOf(this.arranged(), state),
      uniqueTags: [...tags].sort(),
      loading: false,
    }));
  }

  /**
   * Folders and single characters of all pages, regardless of search and filters. It is worked out
   * anew on each call.
   */
  private readonly arranged = () => arrange(this.characters, this.order);

  searchCharacter(search: string): void {
    // The text field follows at once, while the entries follow after the delay. The page goes back
    // to 0, as the old number belongs to other results.
    this.state.setState({ search, page: 0 });
    this.updateSoon();
  }

  goToPage(page: number): void {
    // Counted from 0. It has to be set first, because the update reads it from the state.
    this.state.setState({ page });
    this.updatePage();
  }

  filter(filters: CharacterFilters): void {
    saveFilters(filters);
    this.state.setState({ filters });
    this.updatePage();
  }

  /** Called after a drag. `entries` have their new order, unless the entry was dropped `onto` another one. */
  onGridDragRelease(entries: readonly CharFolder[], dragged: CharFolder, onto?: CharFolder): void {
    const { sort } = this.state.getState().filters;
    // A second character shows that a folder was dragged. A folder with just one character is
    // treated like a single character.
    const [character, another] = dragged.characters;
    // With another sort order the positions on screen aren't those of the stored order, so a drop
    // says nothing about the user's order.
    if (sort !== 'user') {
      const message = 'Re-ordering characters is only allowed if you set the sorting to "Custom".';
      tell('Re-ordering disabled', message);
    } else if (!onto) {
      this.moveTo(entries, dragged);
    } else if (another) {
      const message = 'You cannot place folders in other folders or characters.';
      tell('Nested folders not supported', message);
    } else if (character) {
      // Uses the full arrangement instead of `entries`, which may be a single page, or empty when
      // the call comes from `putTogether`.
      const arranged = this.arranged();
      this.keep(orderOf(putTogether(arranged, character, onto, nameOfNewFolder(arranged)), this.order));
    }
  }

  /** Folders and single characters that this character can be combined with. */
  placesFor({ id }: Character): CharFolder[] {
    return this.arranged().filter(({ characters }) => !characters.some((one) => one.id === id));
  }

  /** The same as dropping the character there. */
  putTogether(character: Character, place: CharFolder): void {
    // An empty path stands for a character outside a folder. Going through the drag method applies
    // its check of the sort order here as well.
    this.onGridDragRelease([], { path: '', characters: [character], priority: 0 }, place);
  }

  /** Moves it next to its new neighbour. Entries on other pages keep their position. */
  private moveTo(entries: readonly CharFolder[], dragged: CharFolder): void {
    const at = entries.indexOf(dragged);
    // The entry after it is preferred as neighbour. At the end of the list there is none, so the
    // one before it is used, and the last argument of `moveNextTo` tells which of the two it is.
    // An entry that is alone has no neighbour, and nothing is stored.
    const next = entries[at + 1];
    const neighbour = next ?? entries[at - 1];
    if (neighbour) this.keep(orderOf(moveNextTo(this.arranged(), dragged, neighbour, Boolean(next)), this.order));
  }

  /** Returns the new name; undefined if the user cancels. */
  async renameFolder({ path }: CharFolder): Promise<string | undefined> {
    const answer = await askForText('Rename Folder', 'Type a new name for your character folder.', {
      text: path,
      buttons: [{ text: 'Cancel', style: 'cancel' }, { text: 'OK' }],
    });
    // Button 1 is OK, the second in the list above. Any other answer leaves the name as it is.
    if (answer.button !== 1) return undefined;
    // The name can differ from the typed text, so callers should go on with the returned one.
    const name = folderName(answer.text);
    this.keep(renameFolder(this.order, path, name));
    return name;
  }

  /** Returns false if the user cancels. The question counts all characters in it, also those that a search hides. */
  async dissolveFolder({ path }: CharFolder): Promise<boolean> {
    const whole = this.arranged().find((folder) => folder.path === path);
    const pieces = { folder: path, count: whole?.characters.length ?? 0 };
    const question = 'Characters that go back to the list: {{count}}';
    const button = { text: 'Dissolve', style: 'destructive' } as const;
    if (!(await isConfirmed('Dissolve "{{folder}}"?', question, button, pieces))) return false;
    this.keep(dissolveFolder(this.order, path));
    return true;
  }

  /**
   * Shows the new order at once and stores it in the background. If storing fails, the user is
   * told, but the list keeps the new order until it is loaded anew.
   */
  private keep(order: readonly CharacterOrderEntry[]): void {
    this.order = order;
    this.updatePage();
    phone.store
      .set(ORDER, JSON.stringify(order))
      .catch((error) => tell('Error', 'The order could not be saved: {{error}}', { error }));
  }

  async toggleFavouriteCharacter({ id }: Character): Promise<void> {
    const favourites = toggled(this.state.getState().favourites, id);
    try {
      // Unlike the order, favourites are stored first and shown afterwards, so a failure leaves
      // the list unchanged.
      await UserSettingsService.saveSetting(FAVOURITE_CHARACTERS_SETTING, favourites);
      this.state.setState({ favourites });
      this.updatePage();
    } catch (error) {
      tellError(error);
    }
  }
}

/** Undefined if the text is invalid. */
function readOrder(text: string | null): CharacterOrderEntry[] | undefined {
  // No stored text gives an empty order. Text that isn't a JSON array ends in the catch below, and
  // the caller then keeps the order it had.
  try {
    const order: CharacterOrderEntry[] = JSON.parse(text ?? '[]');
    // Entries without a text as id are dropped. Those with equal priority, such as the members of
    // one folder, keep their stored sequence, because the sort is stable.
    return order.filter(({ id }) => typeof id === 'string').sort((a, b) => a.priority - b.priority);
  } catch (error) {
    console.error('Error parsing character order settings:', messageOf(error));
    return undefined;
  }
}
