import type { OnAgentStatus } from '../../chat/context/contextSources.ts';
import { scheduledCard, whatIsScheduled } from '../../notifications/alarms.ts';

/** "Set another one for 8" names neither a thing nor a day. */
export const HOW_TO_ASK =
  'For a new one, {{user}} should say in one sentence what it is and when, like "Set an alarm for 8 tomorrow".';
const UNCHANGED = `Nothing has changed: {{char}} can't cancel, move or repeat them. {{user}} can delete one by pressing its card. ${HOW_TO_ASK} If {{user}}'s message is about something else, {{char}} should ignore this.`;

/** Shows the cards of all alarms, timers and events that are set, and tells the model of them. Undefined if there are none. */
export async function describeWhatIsSet(progress: OnAgentStatus): Promise<string | undefined> {
  const cards = (await whatIsScheduled()).map(scheduledCard);
  if (!cards.length) return undefined;
  progress(cards.map(({ title }) => title).join(', '), null, cards);
  const lines = cards.map(({ title, snippet }) => `  - ${title}: ${snippet}`);
  return ['These alarms, timers and events are set:', ...lines, '', UNCHANGED].join('\n');
}
