import { createStore } from 'zustand/vanilla';
import { type Edit, Edits } from '../../components/chat/Edits.ts';
import { voiceColours } from '../../components/theme/theme.ts';
import type { SceneChat } from '../../services/chat/scene/SceneChat.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';

/** By the place among the participants: the ground of all that he says. */
export const colourOf = (place: number) => voiceColours[place % voiceColours.length] ?? voiceColours[0];

/** What lies over the scene: one thing at a time. */
export type Overlay = { kind: 'menu' } | { kind: 'actions' } | Edit | { kind: 'lorebook'; text: string };

/** What a screen adds to the chat of a scene. */
export class SceneView {
  readonly store = createStore<{ overlay: Overlay | null }>(() => ({ overlay: null }));

  readonly edits = new Edits();

  constructor(readonly chat: SceneChat) {}

  readonly show = (overlay: Overlay): void => this.store.setState({ overlay });

  /** Only what is still on show: something else may have taken its place. */
  readonly close = (kind: Overlay['kind']): void => {
    if (this.store.getState().overlay?.kind === kind) this.store.setState({ overlay: null });
  };

  edit(key: string, text: string): void {
    if (!isModelsTurn(this.chat.store.getState().phase)) this.show(this.edits.begin(key, text));
  }
}
