/*
 * Asks the hub for characters and tags, and filters the answers before the caller gets them. A
 * search becomes a query, goes through the shared request function, and its entries are read and
 * checked one by one. Nothing is stored between calls, and failures reach the caller as
 * exceptions.
 */
import { phone } from '../../../phone/ports/phone.ts';
import { VEYRA_API_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import { splitTags } from '../characters/editor/splitTags.ts';
import { isAdultTag } from '../characters/safeguard/adultContent.ts';
import { cardProblem, isForAdults } from '../characters/safeguard/minors.ts';
import { type HubCharacter, readHubCharacter } from './HubCharacter.ts';

export type HubSort = 'new' | 'popular';

export interface HubSearch {
  terms: string;
  /** In the order in which the user selected them. */
  tags: readonly string[];
  sort: HubSort;
  nsfw: boolean;
}

/**
 * Used for the offset, the requested range, the cut and the page count, which must agree.
 */
const PAGE_SIZE = 30;
const TIMEOUT_MS = 30_000;

/**
 * Pages count from 0. Filtering comes after the cut, so a page can hold fewer than 30 characters
 * although more pages follow. A total of 31 gives 2 pages, a missing one 0.
 */
export async function searchHub(
  page: number,
  search: HubSearch,
): Promise<{ characters: HubCharacter[]; pages: number }> {
  const { characters, total } = await ask(`/character/v2/search?${queryOf(page, search)}`);
  return {
    characters: characters
      .filter(Boolean)
      .slice(0, PAGE_SIZE)
      .map(readHubCharacter)
      .filter((character: HubCharacter) => isWanted(character, search)),
    pages: Math.ceil(Number(total) / PAGE_SIZE) || 0,
  };
}

/** Filters again, because the hub may not know all adult tags, and removes cards that are not allowed. */
function isWanted({ tags, ...texts }: HubCharacter, { nsfw }: HubSearch): boolean {
  const card = { ...texts, tags: splitTags(tags) };
  // The first check applies even if adult content is wanted.
  return !cardProblem(card) && (nsfw || !isForAdults(card));
}

function queryOf(page: number, { terms, tags, sort, nsfw }: HubSearch): string {
  const query = [`offset=${page * PAGE_SIZE}`, `range=${PAGE_SIZE}`, `nsfw=${nsfw}`, `sort=${sort}`];
  if (terms) query.push(`terms=${encodeURIComponent(terms)}`);
  // Tags are encoded before joining, so a comma inside a tag can't be taken for a separator.
  if (tags.length) query.push(`tags=${tags.map(encodeURIComponent).join(',')}`);
  return query.join('&');
}

/** All tags in alphabetical order. */
export async function readHubTags(withAdultTags: boolean): Promise<string[]> {
  const tags: string[] = await ask('/character/tags');
  return tags.filter((tag) => tag && (withAdultTags || !isAdultTag(tag))).sort((a, b) => a.localeCompare(b));
}

/**
 * The answer's status is not examined, but a failed request rejects.
 */
export async function countHubDownload(id: number): Promise<void> {
  await phone.http.request({ method: 'POST', url: `${VEYRA_API_URL}/character/${id}/download-count` });
}

/**
 * Throws on an error status, on a timeout and on a body that isn't JSON.
 */
async function ask(path: string) {
  const { ok, status, body } = await phone.http.request({
    url: VEYRA_API_URL + path,
    signal: AbortSignal.timeout(TIMEOUT_MS),
  });
  if (!ok) throw new Error(t('The hub answered {{status}}', { status }));
  return JSON.parse(body);
}
