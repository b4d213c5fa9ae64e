import type { ChatSessionState } from './ChatSessionState.ts';
import { versionOf, versionOnShow } from './Versions.ts';

/** What a reloaded chat takes over from before: how it looked, its engine and voice, what is attached, and the versions. */
export type ChatSnapshot = Partial<ChatSessionState>;

const KEPT = [
  'inferenceSettings',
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
  ...withChosenFirst(state),
});

/** As it is stored: the version on show is the newest entry itself. */
function withChosenFirst({ entries, alternatives, chosenPage }: ChatSessionState): ChatSnapshot {
  const [newest, ...older] = entries;
  if (!newest || !chosenPage) return { entries, alternatives };
  const shown = versionOnShow({ alternatives, chosenPage }, newest);
  const others = [versionOf(newest), ...alternatives].toSpliced(chosenPage, 1);
  return { entries: [{ ...newest, ...shown }, ...older], alternatives: others };
}
