import { useStore } from 'zustand';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { MessagePanel } from '../../components/chat/MessagePanel.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import { useMessageColours } from '../../components/chat/useMessageColours.ts';
import { ChatMsgComponent } from '../../components/message/ChatMsgComponent.tsx';
import type { Character } from '../../models/characters/Character.ts';

/** The character's greeting or the scene, above all messages. */
export function DisplayPrompt({ view, character }: { view: ChatView; character: Character }) {
  const prompt = useChat(view, (state) => state.displayPrompt);
  const memory = useChat(view, (state) => state.lastMemory);
  const colours = useMessageColours(useChat(view, (state) => state.characterColours));
  const isSideView = useStore(view.store, (state) => state.isSideView);
  if (!prompt) return null;
  const shown = (
    <ChatMsgComponent
      message={prompt}
      charName={character.charCard.data.name}
      userImg={character.imageName}
      memory={memory}
      onViewMemory={() => memory && view.show({ kind: 'memory', memory })}
      extraMarkdownStyles={colours}
      hideAvatar={isSideView}
      {...view.speaking}
    />
  );
  return isSideView ? <MessagePanel>{shown}</MessagePanel> : shown;
}
