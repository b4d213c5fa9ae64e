import type { InterimResult, ToolResult } from '../../../chat/context/contextSources.ts';
import type { FoundPage } from '../html/operations.ts';
import type { ToolProgressCallback } from '../ITool.ts';

const MOST = 3;

/**
 * The first ones as cards. The user's browser loads their pictures: only over https, by which a foreign page can't make
 * it call devices at home. The tool's own icon stands in for others.
 */
export function cardsOf(found: FoundPage[], icon: string, most = MOST): InterimResult[] {
  return found.slice(0, most).map((page) => ({ ...page, icon: page.icon?.startsWith('https://') ? page.icon : icon }));
}

/** What a search has found, for the user and for the model. */
export function tellFound(found: FoundPage[], icon: string, progress: ToolProgressCallback): ToolResult {
  const cards = cardsOf(found, icon);
  if (!cards.length) throw new Error('No results found in HTML.');
  progress(`Found ${cards.length} results.`, cards);
  const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
  return { output: ['Relevant info after searching the web:', ...lines].join('\n') };
}

export const linesWithLinks = (cards: InterimResult[]): string =>
  cards.map(({ title, snippet, link }) => `  - ${title}: ${snippet}${link ? ` (${link})` : ''}`).join('\n');
