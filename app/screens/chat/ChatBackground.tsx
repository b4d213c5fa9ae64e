import { useStore } from 'zustand';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { Room } from '../../components/chat/Room.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import { ChatBgVideoPlayer } from '../../components/message/ChatBgVideoPlayer.web.tsx';
import { Cover } from '../../components/pictures/Cover.tsx';
import type { Character } from '../../models/characters/Character.ts';
import { ChatAvatar } from './ChatAvatar.tsx';

/** The character's room and figure, darkened behind the talk. */
export function ChatBackground({ view, character }: { view: ChatView; character: Character }) {
  const video = useChat(view, (state) => state.backgroundVideo);
  const opacity = useChat(view, ({ voice, coverOpacity }) => (voice.isOn ? 0 : coverOpacity));
  const isSideView = useStore(view.store, (state) => state.isSideView);
  return (
    <>
      <Room view={view} />
      {video ? <ChatBgVideoPlayer videoUri={video} /> : null}
      <ChatAvatar view={view} character={character} />
      <Cover opacity={isSideView ? 0 : opacity} />
    </>
  );
}
