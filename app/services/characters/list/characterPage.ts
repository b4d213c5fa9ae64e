import { CHARACTERS } from '../../../models/characters/CHARACTERS.ts';
import type { Character } from '../../../models/characters/Character.ts';
import { matchesSearch } from '../../utils/text.ts';
import { type CharacterFilters, hasFilters } from './CharacterFilters.ts';
import type { CharFolder } from './characterOrder.ts';

export const PAGE_SIZE = 30;

export interface PageQuery {
  search: string;
  page: number;
  filters: CharacterFilters;
  /** Ids. */
  favourites: readonly string[];
}

export interface CharacterPage {
  entries: CharFolder[];
  page: number;
  totalPages: number;
}

const nameOf = ({ charCard }: Character) => charCard.data.name.toLowerCase();
export const tagsOf = ({ charCard }: Character) => (charCard.data.tags ?? []).map((tag) => String(tag).toLowerCase());

/** A character is shown if it matches at least one of the filters. */
function passes(character: Character, { filters, favourites }: PageQuery): boolean {
  if (!hasFilters(filters)) return true;
  return (
    (filters.types.includes('favourites') && favourites.includes(character.id)) ||
    filters.types.includes(character.type.toLowerCase()) ||
    tagsOf(character).some((tag) => filters.tags.includes(tag))
  );
}

/** The entries of one page. A folder counts as one entry. */
export function pageOf(arranged: readonly CharFolder[], query: PageQuery): CharacterPage {
  const isShown = (character: Character) =>
    passes(character, query) && matchesSearch(query.search, character.charCard.data.name);
  const shown = arranged
    .map((entry) => ({ ...entry, characters: entry.characters.filter(isShown) }))
    .filter(({ characters }) => characters.length > 0);
  const sorted = sortEntries(shown, query.filters);
  const totalPages = Math.ceil(sorted.length / PAGE_SIZE);
  const page = query.page < totalPages ? query.page : 0;
  return { entries: sorted.slice(page * PAGE_SIZE, (page + 1) * PAGE_SIZE), page, totalPages };
}

const collator = new Intl.Collator();

const COMPARE: Record<'name' | 'id', (a: Character, b: Character) => number> = {
  name: (a, b) => collator.compare(nameOf(a), nameOf(b)),
  id: (a, b) => creationOrderOf(a) - creationOrderOf(b),
};

/** Built-in characters have negative numbers, so they come first. */
const creationOrderOf = ({ id, userCharacterId }: Character) =>
  userCharacterId ?? CHARACTERS.findIndex((one) => one.id === id) - CHARACTERS.length;

/** The entries are in the user's own order already. */
function sortEntries(entries: CharFolder[], { sort, direction }: CharacterFilters): CharFolder[] {
  if (sort === 'user') return entries;
  const compare = COMPARE[sort];
  const inDirection = (a: Character, b: Character) => (direction === 'asc' ? compare(a, b) : compare(b, a));
  return entries
    .map((entry) => ({ ...entry, characters: entry.characters.toSorted(inDirection) }))
    .sort((a, b) => inDirection(a.characters[0] as Character, b.characters[0] as Character));
}
