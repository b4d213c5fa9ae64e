import type { InterimResult, OnAgentStatus, ToolResult } from '../../chat/context/contextSources.ts';
import { joinOutputs } from '../calls/joinOutputs.ts';
import type { DoneWork } from '../tools/doneTools.ts';
import { textOf } from '../tools/textOf.ts';
import type { Wish } from './Wish.ts';

const DONE_EARLIER = "This was already done for an earlier form of {{user}}'s message:";

/** The alarm may be missed, as the message is sent much later. */
export const isOver = (wish: Wish | null): boolean =>
  Boolean(wish?.call && wish.time && !wish.time.isWholeDay && wish.time.start.getTime() < Date.now());

export const showCards = (cards: InterimResult[], progress: OnAgentStatus): void =>
  progress(cards.map(({ title }) => title).join(', '), null, cards);

/** The model gets one result. */
export const joinResults = (results: ToolResult[]): ToolResult[] =>
  results.length > 1
    ? [{ ...results.at(-1), output: results.map(({ output }) => textOf(output)).join('\n\n') }]
    : results;

/** What was set stays, though the user has changed the message. */
export function tellOfEarlier(works: DoneWork[], results: ToolResult[], progress: OnAgentStatus): ToolResult[] {
  const cards = works.flatMap(({ tools }) => Object.values(tools).flatMap(({ card }) => card ?? []));
  if (!cards.length) return results;
  showCards(cards, progress);
  const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
  const { output, ...last } = results.at(-1) ?? { output: '' };
  return [...results.slice(0, -1), { ...last, output: joinOutputs(output, [DONE_EARLIER, ...lines].join('\n')) }];
}
