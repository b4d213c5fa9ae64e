import { createStore } from 'zustand/vanilla';
import { voiceColours } from '../../../design/theme.ts';
import { beginEdit, type Edit } from '../../components/chat/Edits.ts';
import type { SceneChat } from '../../services/chat/scene/SceneChat.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';

/** Background colours of the speakers' lines, by the order of the participants. */
export const colourOf = (place: number) => voiceColours[place % voiceColours.length] ?? voiceColours[0];

/** Menus, sheets and dialogs. Only one of them is open. */
export type Overlay = { kind: 'menu' } | { kind: 'actions' } | Edit | { kind: 'lorebook'; text: string };

/** The state of the scene's screen. */
export class SceneView {
  readonly store = createStore<{ overlay: Overlay | null }>(() => ({ overlay: null }));

  constructor(readonly chat: SceneChat) {}

  readonly show = (overlay: Overlay): void => this.store.setState({ overlay });

  /** Does nothing when another one is open by now. */
  readonly close = (kind: Overlay['kind']): void => {
    if (this.store.getState().overlay?.kind === kind) this.store.setState({ overlay: null });
  };

  edit(message: ChatMessage, text: string): void {
    if (!isModelsTurn(this.chat.store.getState().phase)) this.show(beginEdit(message, text));
  }
}
