import type { MeantTime, Said } from '../../utils/tagger/time/readTime.ts';
import type { Agent } from '../Agent.ts';
import { isDeed } from '../tools/TOOLS.ts';
import type { TypedFields } from '../tools/typedFields.ts';
import { givesUp } from './givesUp.ts';
import { asksUser } from './readReply.ts';

/** What the user has asked an agent for. A chat has one at a time, and stores it with the newest message. */
export interface Wish {
  agent: Agent;
  /** The user's words, over several messages. */
  words: string;
  /** The day or time that they mean, which the model's call doesn't contain. */
  time: MeantTime | null;
  /** The message asks for something else too, which no agent does. */
  hasMore: boolean;
  /** The messages among them that may say when. By default it's all the words. */
  said?: readonly Said[];
  /** How many more messages of the user it waits for. */
  patience: number;
  stage: Stage;
  /** Only the intent model has heard it, as in "Is 7 am too late to get up?" The model must promise it. */
  isGuess?: boolean;
  /** The tool that the model is to call. Missing while the time is. */
  call?: AwaitedCall;
  /** It is done, or the model has called a server's tool instead, which may have done it. */
  mayBeDone?: boolean;
  /** The model has asked something first, and the answer may have been "Better not". */
  wasAsked?: boolean;
}

export type Stage =
  /** The user has been asked when. */
  | 'lacks its time'
  /** Its agent is at work, or waits until the model has called the next tool. */
  | 'waits for the call'
  /** The model has written something else, and knows that nothing is done yet. */
  | 'reminded'
  /** The model has asked the user something first. */
  | 'asked back'
  /** It is done, or won't be. Another reply to the same message may need it again. */
  | 'over';

export interface AwaitedCall {
  toolId: string;
  /** Index of the tool in the agent; equals the number of tools if the reply starts another agent. */
  toolIndex: number;
  typed?: TypedFields;
}

/** What can happen to a wish. */
export type WishEvent =
  | { type: 'time asked' }
  | { type: 'call asked'; call: AwaitedCall }
  | { type: 'called'; isDone: boolean }
  | { type: "server's tool called" }
  | { type: 'reply without the call'; said: string }
  | { type: 'another reply asked' }
  | { type: 'next message'; text: string };

/** In messages of the user. */
export const PATIENCE = 5;

const NO_THANKS = /\bno,? thanks?\b/i;

/** The life of a wish. Null if the next message has nothing to do with it any more. */
export function next(wish: Wish, event: WishEvent): Wish | null {
  switch (event.type) {
    case 'time asked':
      return { ...wish, stage: 'lacks its time', time: null, call: undefined, patience: PATIENCE };
    case 'call asked':
      return {
        ...wish,
        stage: 'waits for the call',
        call: event.call,
        mayBeDone: false,
        wasAsked: wish.wasAsked || wish.stage === 'asked back',
      };
    case 'called':
      return { ...wish, stage: 'over', mayBeDone: wish.mayBeDone || event.isDone };
    case "server's tool called":
      return { ...wish, mayBeDone: true };
    case 'reply without the call':
      if (asksUser(event.said)) return { ...wish, stage: 'asked back' };
      return { ...wish, stage: wish.stage === 'waits for the call' && !wish.mayBeDone ? 'reminded' : 'over' };
    case 'another reply asked':
      // The ones before it haven't done it.
      return wish.stage === 'over' && isUndone(wish) ? { ...wish, stage: 'waits for the call' } : wish;
    case 'next message':
      if (wish.stage === 'over' || !wish.patience) return null;
      // "Okay! Do you want coffee too?" "No thanks."
      if (givesUp(event.text) && !(wish.stage === 'asked back' && NO_THANKS.test(event.text))) return null;
      if (!isWaiting(wish)) return { ...wish, patience: wish.patience - 1 };
      // Without a reply the user has stopped it, or the message wasn't sent. Its time may be named again.
      return wish.agent.needsTime && isUndone(wish) ? next(wish, { type: 'time asked' }) : null;
  }
}

/** The model's call is missing, and it has asked nothing. */
export const isWaiting = ({ stage }: Partial<Pick<Wish, 'stage'>>): boolean =>
  stage === 'waits for the call' || stage === 'reminded';

/** Nobody has set, written or sent it. */
export const isUndone = ({ call, mayBeDone }: Pick<Wish, 'call' | 'mayBeDone'>): boolean =>
  call !== undefined && isDeed(call.toolId) && !mayBeDone;
