import type { ChatSessionState } from './ChatSessionState.ts';

/** How a chat looked when it was to be read anew, its engine and voice, and what was to go with the next message. */
export type Seen = Partial<ChatSessionState>;

const KEPT = [
  'inferenceSettings',
  'entries',
  'displayPrompt',
  'userImage',
  'userColours',
  'characterColours',
  'background',
  'coverOpacity',
  'attachedImage',
  'attachedFile',
  'instruction',
] as const;

export const look = (state: ChatSessionState): Seen => ({
  ...Object.fromEntries(KEPT.map((part) => [part, state[part]])),
  voice: { ...state.voice, isListening: false, status: null },
});
