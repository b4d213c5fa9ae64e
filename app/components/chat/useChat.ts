import { useStore } from 'zustand';
import type { ChatSessionState } from '../../services/chat/session/ChatSessionState.ts';
import type { ChatView } from './ChatView.ts';

/** A part of the chat's state: the component redraws when that part changes. */
export const useChat = <Part>(view: ChatView, part: (state: ChatSessionState) => Part): Part =>
  useStore(view.session.store, part);
