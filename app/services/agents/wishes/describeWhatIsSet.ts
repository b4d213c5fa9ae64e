import type { OnAgentStatus } from '../../chat/context/contextSources.ts';
import { scheduledCard, whatIsScheduled } from '../../notifications/alarms.ts';
import { showCards } from './sentAgain.ts';
import { UNCHANGED } from './tellModel.ts';

/** Shows the cards of all alarms, timers and events that are set, and tells the model of them. Undefined if there are none. */
export async function describeWhatIsSet(progress: OnAgentStatus): Promise<string | undefined> {
  const cards = (await whatIsScheduled()).map(scheduledCard);
  if (!cards.length) return undefined;
  showCards(cards, progress);
  const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
  return ['These alarms, timers and events are set:', ...lines, '', UNCHANGED].join('\n');
}
