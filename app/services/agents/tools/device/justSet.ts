import type { AgentExecutionContext } from '../../../chat/context/contextSources.ts';
import { ringsAt } from '../../../notifications/alarms.ts';

/** The model may have needed as long for its reply to "in five minutes". */
const LONGEST_REPLY_MS = 2 * 60_000;

/** The alarm or timer that was set for the same message and time. Models call for it once more, by another name. */
export const justSet = ({ doneNow, doneBefore = {} }: AgentExecutionContext, at: number) =>
  [...(doneNow?.values() ?? []), ...Object.values(doneBefore)]
    .flatMap(({ card }) => card ?? [])
    .find((card) => Math.abs(ringsAt(card) - at) < LONGEST_REPLY_MS);
