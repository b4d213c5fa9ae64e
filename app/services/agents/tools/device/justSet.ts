import type { AgentExecutionContext } from '../../../chat/context/contextSources.ts';

/** The model may have needed as long for its reply to "in five minutes". */
const LONGEST_REPLY_MS = 2 * 60_000;

/** The alarm or timer that was set in this turn for the same time. Models call for it once more, by another name. */
export const justSet = ({ doneNow }: AgentExecutionContext, at: number) =>
  [...(doneNow?.values() ?? [])]
    .flatMap(({ card }) => card ?? [])
    .find(({ link }) => {
      const [, time] = /^veyra:\/\/alarm\/.*\/(\d+)$/.exec(link ?? '') ?? [];
      return Math.abs(Number(time) - at) < LONGEST_REPLY_MS;
    });
