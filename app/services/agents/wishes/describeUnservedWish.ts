import { createRegexFromString } from '../../utils/language.ts';
import { matchUntrustedPattern } from '../../utils/patterns/untrustedPatterns.ts';
import type { Agent } from '../Agent.ts';
import { ALARM_REQUEST, EVENT_REQUEST, TIMER_REQUEST } from '../templates/requests.ts';

const WISHES = [
  ['set-alarm', 'Set Alarm', ALARM_REQUEST],
  ['set-timer', 'Set Timer', TIMER_REQUEST],
  ['create-event', 'Schedule Event', EVENT_REQUEST],
] as const;

const NOT_SET = 'Nothing has been set, and {{char}} must not promise it:';

/**
 * Models promise to wake the user. If nobody in this chat can set an alarm, timer, reminder or event that the message asks
 * for, tells the model what is missing. `agents` is null without the mini-app.
 */
export async function describeUnservedWish(
  text: string,
  agents: readonly Agent[] | null,
  hasAllAgents: boolean,
): Promise<string | undefined> {
  for (const [wanted, agentName, pattern] of WISHES) {
    if (agents?.some(({ tools }) => tools.some(({ toolId }) => toolId === wanted))) continue;
    if (!(await asksFor(text, pattern))) continue;
    if (!agents)
      return `${NOT_SET} it needs the mini-app "Agents", which {{user}} can install. {{char}} should say so.`;
    if (!hasAllAgents) return `${NOT_SET} {{char}} can't set it, but {{user}} can ask Veyra. {{char}} should say so.`;
    return `${NOT_SET} the agent "${agentName}" is switched off in the mini-app "Agents". {{char}} should say so.`;
  }
  return undefined;
}

/** In characters. In a mail or a chapter the same words are a part of the story. */
const LONGEST_PASTED_WISH = 300;

/** Agents don't act on a pasted text. But a short one may be the user's own wish, which was written elsewhere. */
export async function describePastedWish(text: string): Promise<string | undefined> {
  if (text.length > LONGEST_PASTED_WISH) return undefined;
  const asked = await Promise.all(WISHES.map(([, , pattern]) => asksFor(text, pattern)));
  if (!asked.includes(true)) return undefined;
  return `${NOT_SET} the message was pasted, so it may be somebody else's. If {{user}} wants something in it done, {{user}} should type that.`;
}

const asksFor = async (text: string, pattern: string): Promise<boolean> =>
  (await matchUntrustedPattern(text, createRegexFromString(pattern))) !== null;
