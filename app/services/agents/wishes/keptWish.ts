import type { Agent } from '../Agent.ts';
import type { AwaitedCall, Stage, Wish } from './Wish.ts';

/** A wish as it is stored. */
export interface KeptWish extends Omit<Wish, 'agent' | 'time' | 'stage' | 'call'> {
  agentId: string;
  /** Its dates are texts. */
  time: { start: string; end: string | null; isWholeDay: boolean } | null;
  /** Earlier versions have stored none, but with the call whether the model had asked something. */
  stage?: Stage;
  call?: AwaitedCall & { hasAsked?: boolean };
}

export const keepWish = ({ agent, time, ...wish }: Wish): KeptWish => ({
  ...wish,
  agentId: agent.id,
  time: time && { ...time, start: time.start.toISOString(), end: time.end?.toISOString() ?? null },
});

/** Null if its agent is switched off by now. */
export function readWish({ agentId, time, ...wish }: KeptWish, agents: readonly Agent[]): Wish | null {
  const agent = agents.find(({ id }) => id === agentId);
  if (!agent) return null;
  return {
    ...wish,
    stage: wish.stage ?? earlierStage(wish),
    agent,
    time: time && { ...time, start: new Date(time.start), end: time.end ? new Date(time.end) : null },
  };
}

function earlierStage({ call }: Pick<KeptWish, 'call'>): Stage {
  if (!call) return 'lacks its time';
  return call.hasAsked ? 'asked back' : 'waits for the call';
}
