/*
 * Drives `followChat` with a bare store and a figure that writes down what it is told. The order
 * of the changes matters, because each event results from comparing a state with the one before.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import type { ChatSessionState } from '../chat/session/ChatSessionState.ts';
import { type AvatarHandle, followChat } from './followChat.ts';

test('a figure thinks once per turn, repeats the same mood, and speaks while the voice is playing', () => {
  type Followed = Pick<ChatSessionState, 'phase' | 'sentiment' | 'isSpeaking'>;
  const chat = createStore<Followed>(() => ({ phase: "user's turn", sentiment: null, isSpeaking: false }));
  const told: string[] = [];
  const figure: AvatarHandle = {
    startThinking: () => void told.push('think'),
    updateSentiment: (label) => void told.push(label),
    startTalking: () => void told.push('talk'),
    stopTalking: () => void told.push('rest'),
  };
  let shown: AvatarHandle | null = figure;
  const stop = followChat(chat, () => shown);
  // Changes between "preparing" and "replying" stay within the model's turn, so the three of them
  // add only one "think".
  for (const phase of ['preparing', 'replying', 'preparing', "user's turn"] as const) chat.setState({ phase });
  chat.setState({ sentiment: { label: 'joy' } });
  chat.setState({ isSpeaking: true });
  chat.setState({ isSpeaking: false });
  // The label is the same but the object is new, and objects are compared by identity, so the
  // figure is told again.
  chat.setState({ sentiment: { label: 'joy' } });
  expect(told).toEqual(['think', 'joy', 'talk', 'rest', 'joy']);

  shown = null;
  // Nobody is shown, so this event is dropped; it isn't repeated when the figure returns.
  chat.setState({ isSpeaking: true });
  shown = figure;
  stop();
  chat.setState({ isSpeaking: false });
  expect(told).toHaveLength(5);
});
