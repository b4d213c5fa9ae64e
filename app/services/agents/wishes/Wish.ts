import type { MeantTime } from '../../utils/tagger/time/readTime.ts';
import type { Agent } from '../Agent.ts';
import type { TypedFields } from '../tools/typedFields.ts';

/** What the user has asked an agent for, until it is done. */
export interface Wish {
  agent: Agent;
  /** The user's words, over several messages. */
  words: string;
  /** The day or time that they mean, which the model's call doesn't contain. */
  time: MeantTime | null;
  /** The message asks for something else too, which no agent does. */
  hasMore: boolean;
  /** How many more messages of the user it waits for. */
  patience: number;
  /** What it was while its time was missing. Its time may be named again until its tool has run. */
  earlier?: Wish;
  /** The model is to call a tool. Without it, the time is missing. */
  call?: AwaitedCall;
}

export interface AwaitedCall {
  toolId: string;
  /** Index of the tool in the agent; equals the number of tools if the reply starts another agent. */
  toolIndex: number;
  /** The model has been told that nothing is done yet. */
  isReminded: boolean;
  /** It has asked the user something first. */
  hasAsked: boolean;
  typed?: TypedFields;
}

export const newCall = (toolId: string, toolIndex: number, typed?: TypedFields): AwaitedCall => ({
  toolId,
  toolIndex,
  typed,
  isReminded: false,
  hasAsked: false,
});

/** In messages of the user. */
export const PATIENCE = 5;

/** "Done! Anything else?" asks nothing that the wish needs. */
const CLAIM =
  /\b(?:done|all set|anything else|i(?:['’]ve| have|['’]ll| will| just)? (?:now |just )?(?:set|sent|saved|created|scheduled|added|made|written|noted)|(?:is|are|been) (?:now )?(?:set|sent|saved|created|scheduled|added))\b/i;

export const asksUser = (reply: string): boolean => /[?？؟]/.test(reply) && !CLAIM.test(reply);
