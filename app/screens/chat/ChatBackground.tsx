import { useStore } from 'zustand';
import { CharacterBackground } from '../../components/chat/CharacterBackground.tsx';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { ChatBgVideoPlayer } from '../../components/message/ChatBgVideoPlayer.web.tsx';
import { DarkOverlay } from '../../components/pictures/DarkOverlay.tsx';
import type { Character } from '../../models/characters/Character.ts';
import { ChatAvatar } from './ChatAvatar.tsx';

/** Background picture or video, and the avatar. */
export function ChatBackground({ view, character }: { view: ChatView; character: Character }) {
  const video = useChat(view, (state) => state.backgroundVideo);
  const opacity = useChat(view, ({ voice, coverOpacity }) => (voice.isOn ? 0 : coverOpacity));
  const isSideView = useStore(view.store, (state) => state.isSideView);
  return (
    <>
      <CharacterBackground view={view} />
      {video ? <ChatBgVideoPlayer videoUri={video} /> : null}
      <ChatAvatar view={view} character={character} />
      <DarkOverlay opacity={isSideView ? 0 : opacity} />
    </>
  );
}
