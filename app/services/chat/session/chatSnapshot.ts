import type { ChatSessionState } from './ChatSessionState.ts';

/** What a reloaded chat takes over from before: how it looked, its engine and voice, and what is attached. */
export type ChatSnapshot = Partial<ChatSessionState>;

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

export const takeSnapshot = (state: ChatSessionState): ChatSnapshot => ({
  ...Object.fromEntries(KEPT.map((part) => [part, state[part]])),
  voice: { ...state.voice, isListening: false, status: null },
});
