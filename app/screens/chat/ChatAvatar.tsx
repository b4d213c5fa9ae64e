import { useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import { CharacterAvatarView } from '../../components/avatars/CharacterAvatarView.tsx';
import type { ChatView } from '../../components/chat/ChatView.ts';
import type { Character } from '../../models/characters/Character.ts';
import { type AvatarHandle, followChat } from '../../services/avatars/followChat.ts';

/** The character's avatar, which follows the state of the chat. */
export function ChatAvatar({ view, character }: { view: ChatView; character: Character }) {
  const avatar = useRef<AvatarHandle>(null);
  useEffect(() => followChat(view.session.store, () => avatar.current), [view]);
  const isSideView = useStore(view.store, (state) => state.isSideView);
  return <CharacterAvatarView ref={avatar} character={character} altView={isSideView} />;
}
