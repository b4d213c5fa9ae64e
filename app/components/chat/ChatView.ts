import { createStore } from 'zustand/vanilla';
import type { RecalledMemory } from '../../services/chat/context/contextSources.ts';
import type { ChatSession } from '../../services/chat/session/ChatSession.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatMessage } from '../../services/chat/turns/ChatState.ts';
import { beginEdit, type Edit } from './Edits.ts';

/** Menus, sheets and dialogs. Only one of them is open. */
export type Overlay =
  | { kind: 'menu' }
  | { kind: 'actions' }
  | { kind: 'instruction' }
  | { kind: 'info' }
  | Edit
  | { kind: 'memory'; memory: RecalledMemory }
  | { kind: 'reference'; text: string }
  | { kind: 'picture'; imgPath: string }
  | { kind: 'documents' };

interface ChatViewState {
  overlay: Overlay | null;
  /** Keys of the selected messages; null outside selection mode. */
  selection: readonly string[] | null;
  showsQuickPrompts: boolean;
  /** The avatar is beside the messages, not behind them. */
  isSideView: boolean;
}

/** The state of a chat's screen: open menus and dialogs, and the selection. */
export class ChatView {
  readonly store = createStore<ChatViewState>(() => ({
    overlay: null,
    selection: null,
    showsQuickPrompts: false,
    isSideView: false,
  }));

  /** For every message. */
  readonly speaking = {
    onTTS: (words: string) => void this.session.talk((voice) => voice.speak(words)),
    isSpeaking: () => this.session.isSpeaking(),
    onStopSpeaking: () => void this.session.talk((voice) => voice.stopSpeaking()),
  };

  constructor(readonly session: ChatSession) {}

  readonly show = (overlay: Overlay): void => this.store.setState({ overlay });

  /** Does nothing when another one is open by now. */
  readonly close = (kind: Overlay['kind']): void => {
    if (this.store.getState().overlay?.kind === kind) this.store.setState({ overlay: null });
  };

  startSelecting(): void {
    this.session.setSelecting(true);
    this.store.setState({ selection: [], overlay: null });
  }

  stopSelecting(): void {
    this.session.setSelecting(false);
    this.store.setState({ selection: null, overlay: null });
  }

  select(key: string, selected: boolean): void {
    const others = (this.store.getState().selection ?? []).filter((known) => known !== key);
    this.store.setState({ selection: selected ? [...others, key] : others });
  }

  showQuickPrompts(showsQuickPrompts: boolean): void {
    this.store.setState({ showsQuickPrompts });
  }

  showFromSide(isSideView: boolean): void {
    this.store.setState({ isSideView });
  }

  /** Ends the selection or closes the quick prompts. True when there was something to close. */
  readonly closeTopmost = (): boolean => {
    const { selection, showsQuickPrompts } = this.store.getState();
    if (showsQuickPrompts) this.showQuickPrompts(false);
    else if (selection) this.stopSelecting();
    return showsQuickPrompts || selection !== null;
  };

  edit(message: ChatMessage, text: string): void {
    if (!isModelsTurn(this.session.store.getState().phase)) this.show(beginEdit(message, text));
  }
}
