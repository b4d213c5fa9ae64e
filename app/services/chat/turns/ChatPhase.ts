export type ChatPhase =
  /** Until the engine is ready for the first time. A chat may stay so when that fails: see `engineError`. */
  | 'loading'
  | "user's turn"
  /** The model's turn: helpers are at work before a reply, or between two. */
  | 'preparing'
  /** The engine has been asked. */
  | 'replying'
  /** The user has pressed "Stop", and the reply hasn't ended yet. */
  | 'stopping'
  | 'closed';

export type ChatEvent =
  | 'engine ready'
  | 'engine changed'
  | 'turn begun'
  | 'engine asked'
  | 'stop pressed'
  | 'reply ended'
  | 'turn over'
  | 'chat closed';

const MOVES: Record<ChatPhase, { [Event in ChatEvent]?: ChatPhase }> = {
  loading: { 'engine ready': "user's turn", 'turn over': "user's turn", 'chat closed': 'closed' },
  "user's turn": { 'turn begun': 'preparing', 'engine changed': 'loading', 'chat closed': 'closed' },
  preparing: {
    'engine asked': 'replying',
    'stop pressed': 'stopping',
    'turn over': "user's turn",
    'chat closed': 'closed',
  },
  replying: {
    'reply ended': 'preparing',
    'stop pressed': 'stopping',
    'turn over': "user's turn",
    'chat closed': 'closed',
  },
  stopping: { 'reply ended': 'preparing', 'turn over': "user's turn", 'chat closed': 'closed' },
  closed: {},
};

/** An event that means nothing in a phase changes nothing. */
export const next = (phase: ChatPhase, event: ChatEvent): ChatPhase => MOVES[phase][event] ?? phase;

/** From the moment the user hands the turn over until he has it again. */
export const isModelsTurn = (phase: ChatPhase): boolean =>
  phase === 'preparing' || phase === 'replying' || phase === 'stopping';
