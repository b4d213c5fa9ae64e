import { t } from '../../../../i18n/translation.ts';
import type { InterimResult, ToolResult } from '../../../chat/context/contextSources.ts';
import type { FoundPage } from '../html/htmlOperations.ts';
import type { ToolProgressCallback } from '../ITool.ts';

const DEFAULT_LIMIT = 3;

/**
 * Makes cards of the first pages. Pictures must have https addresses, so that a page can't make the user's browser send
 * requests to devices in the home network. Other cards get the tool's icon.
 */
export function toCards(found: FoundPage[], icon: string, limit = DEFAULT_LIMIT): InterimResult[] {
  return found.slice(0, limit).map((page) => ({ ...page, icon: page.icon?.startsWith('https://') ? page.icon : icon }));
}

/**
 * Keeps the pictures only if `text` is just what a server sent. A model or an agent can write words of the chat into a
 * picture's address, and loading it would send them to somebody else.
 */
export const withSafePictures = (found: FoundPage[], text: string, { output, isFetched }: ToolResult): FoundPage[] =>
  isFetched && text === output ? found : found.map((page) => ({ ...page, icon: undefined }));

/** Shows the results of a search to the user and gives them to the model. */
export function reportPages(found: FoundPage[], icon: string, progress: ToolProgressCallback): ToolResult {
  const cards = toCards(found, icon);
  if (!cards.length) throw new Error('No results found in HTML.');
  progress(t('Found {{count}} results.', { count: cards.length }), cards);
  const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
  return { output: ['Relevant info after searching the web:', ...lines].join('\n') };
}

export const linesWithLinks = (cards: InterimResult[]): string =>
  cards.map(({ title, snippet, link }) => `  - ${title}: ${snippet}${link ? ` (${link})` : ''}`).join('\n');
