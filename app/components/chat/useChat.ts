import { useStore } from 'zustand';
import type { ChatSessionState } from '../../services/chat/session/ChatSessionState.ts';
import type { ChatView } from './ChatView.ts';

/** Selects a part of the chat's state. */
export const useChat = <Part>(view: ChatView, part: (state: ChatSessionState) => Part): Part =>
  useStore(view.session.store, part);
