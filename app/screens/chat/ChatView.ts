import { createStore } from 'zustand/vanilla';
import type { RecalledMemory } from '../../services/chat/context/contextSources.ts';
import type { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';

export interface Edit {
  kind: 'edit';
  key: string;
  /** The message as it is, and as it is to be. */
  text: string;
  edited: string;
}

/** What lies over the chat: one thing at a time. */
export type Overlay =
  | { kind: 'menu' }
  | { kind: 'actions' }
  | { kind: 'instruction' }
  | { kind: 'info' }
  | Edit
  | { kind: 'memory'; memory: RecalledMemory }
  | { kind: 'reference'; text: string }
  | { kind: 'picture'; imgPath: string };

interface ChatViewState {
  overlay: Overlay | null;
  /** Keys of messages, in the order of choosing; null outside selection mode. */
  selection: readonly string[] | null;
  showsQuickPrompts: boolean;
}

/** What a screen adds to a chat session: menus, dialogs and the selection. */
export class ChatView {
  readonly store = createStore<ChatViewState>(() => ({ overlay: null, selection: null, showsQuickPrompts: false }));

  /** It was closed without an answer, maybe by mistake. */
  private unfinished: Edit | null = null;

  constructor(readonly session: ChatSession) {}

  readonly show = (overlay: Overlay): void => this.store.setState({ overlay });

  /** Only what is still on show: something else may have taken its place. */
  readonly close = (kind: Overlay['kind']): void => {
    if (this.store.getState().overlay?.kind === kind) this.store.setState({ overlay: null });
  };

  startSelecting(): void {
    this.store.setState({ selection: [], overlay: null });
  }

  stopSelecting(): void {
    this.store.setState({ selection: null, overlay: null });
  }

  select(key: string, selected: boolean): void {
    const others = (this.store.getState().selection ?? []).filter((known) => known !== key);
    this.store.setState({ selection: selected ? [...others, key] : others });
  }

  showQuickPrompts(showsQuickPrompts: boolean): void {
    this.store.setState({ showsQuickPrompts });
  }

  /** What stands in the talk itself, not over it. True when there was something to close. */
  readonly closeTopmost = (): boolean => {
    const { selection, showsQuickPrompts } = this.store.getState();
    if (showsQuickPrompts) this.showQuickPrompts(false);
    else if (selection) this.stopSelecting();
    return showsQuickPrompts || selection !== null;
  };

  edit(key: string, text: string): void {
    if (isModelsTurn(this.session.store.getState().phase)) return;
    const last = this.unfinished;
    const edited = last?.key === key && last.text === text ? last.edited : text;
    this.unfinished = null;
    this.show({ kind: 'edit', key, text, edited });
  }

  /** For the next time that the same message is edited. */
  keepEdit(edit: Edit): void {
    this.unfinished = edit;
  }
}
