export type ChatPhase =
  /** Until the engine is ready for the first time. When that fails, the phase stays: see `engineError`. */
  | 'loading'
  | "user's turn"
  /** The model's turn, before a reply or between two: memories, documents and agents are being asked. */
  | 'preparing'
  /** The request has been sent to the engine. */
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

/** Events that a phase doesn't know are ignored. */
export const next = (phase: ChatPhase, event: ChatEvent): ChatPhase => MOVES[phase][event] ?? phase;

/** From the user's message until the end of all that follows it. */
export const isModelsTurn = (phase: ChatPhase): boolean =>
  phase === 'preparing' || phase === 'replying' || phase === 'stopping';
