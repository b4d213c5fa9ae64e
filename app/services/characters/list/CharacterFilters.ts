/*
 * Holds the filters and sort order of the character list and keeps them in the phone's store.
 * Reading replaces missing or broken values, so callers get a usable object, while saving runs in
 * the background. The toggle functions return a changed copy and store nothing; the caller passes
 * that copy on to be saved and shown.
 */
import { phone } from '../../../../phone/ports/phone.ts';
import { toggled } from '../../utils/values.ts';

/** "user" is the user's own order; "id" sorts by the time of creation. */
export type CharacterSort = 'user' | 'name' | 'id';

/** Filters and sort order of the list. */
export interface CharacterFilters {
  /** Lower-case types, and "favourites". */
  types: readonly string[];
  /** In lower case. */
  tags: readonly string[];
  sort: CharacterSort;
  direction: 'asc' | 'desc';
}

export const NO_FILTERS: CharacterFilters = { types: [], tags: [], sort: 'user', direction: 'asc' };

/**
 * The sort order doesn't count, since it hides nobody.
 */
export const hasFilters = ({ types, tags }: CharacterFilters) => types.length > 0 || tags.length > 0;

const TYPES = 'selected-filters-setting';
const TAGS = 'selected-filters-tags-setting';
const SORT = 'char-sort-setting';
const DIRECTION = 'char-sort-dir-setting';

/**
 * Names for the user. The keys also serve as the list of valid sort orders when the stored one is
 * read.
 */
const SORT_NAMES: Record<CharacterSort, string> = { user: 'custom', name: 'name', id: 'date added' };

export const getSortName = (sort: CharacterSort) => SORT_NAMES[sort];

/** The stored filters. Invalid values are replaced by the defaults. */
export async function readFilters(): Promise<CharacterFilters> {
  const stored = await phone.store.getMany([TYPES, TAGS, SORT, DIRECTION]);
  // A missing value becomes an empty text, which is no sort order, so "user" is chosen below.
  // `Object.hasOwn` also turns down inherited names such as "toString".
  const sort = stored[SORT] ?? '';
  return {
    types: readList(stored[TYPES]),
    tags: readList(stored[TAGS]),
    sort: Object.hasOwn(SORT_NAMES, sort) ? (sort as CharacterSort) : 'user',
    direction: stored[DIRECTION] === 'desc' ? 'desc' : 'asc',
  };
}

/**
 * Doesn't wait for the store. If saving fails, the error is logged and the filters stay in use
 * until the app ends.
 */
export function saveFilters({ types, tags, sort, direction }: CharacterFilters): void {
  phone.store
    .setMany({ [TYPES]: JSON.stringify(types), [TAGS]: JSON.stringify(tags), [SORT]: sort, [DIRECTION]: direction })
    .catch((error) => console.error('The filters of the character list could not be saved:', error));
}

/**
 * Lower case, because that is how types are kept: "Favourites" becomes "favourites".
 */
export const toggleFilterTypes = (filters: CharacterFilters, name: string): CharacterFilters => ({
  ...filters,
  types: toggled(filters.types, name.toLowerCase()),
});

export const toggleFilterTags = (filters: CharacterFilters, tag: string): CharacterFilters => ({
  ...filters,
  tags: toggled(filters.tags, tag.toLowerCase()),
});

/** Selecting the same sort order again reverses it. */
export const toggleSort = (filters: CharacterFilters, sort: CharacterSort): CharacterFilters => ({
  ...filters,
  sort,
  direction: sort !== filters.sort ? filters.direction : filters.direction === 'asc' ? 'desc' : 'asc',
});

/**
 * Missing or broken text gives an empty list, and entries that aren't text are dropped: `["a",1]`
 * becomes `["a"]`.
 */
function readList(text: string | null | undefined): string[] {
  try {
    const list: unknown = JSON.parse(text ?? '[]');
    // Valid JSON can still be something else, such as an object, which has no `filter`.
    return Array.isArray(list) ? list.filter((one) => typeof one === 'string') : [];
  } catch {
    return [];
  }
}
