import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { useMessageColours } from '../../components/chat/useMessageColours.ts';
import { ChatMsgComponent } from '../../components/message/ChatMsgComponent.tsx';
import type { Character } from '../../models/characters/Character.ts';

/** How the chat began: the character's greeting or the scene, above all messages. */
export function DisplayPrompt({ view, character }: { view: ChatView; character: Character }) {
  const prompt = useChat(view, (state) => state.displayPrompt);
  const memory = useChat(view, (state) => state.lastMemory);
  const colours = useMessageColours(useChat(view, (state) => state.characterColours));
  if (!prompt) return null;
  return (
    <ChatMsgComponent
      message={prompt}
      charName={character.charCard.data.name}
      userImg={character.imageName}
      memory={memory}
      onViewMemory={() => memory && view.show({ kind: 'memory', memory })}
      extraMarkdownStyles={colours}
    />
  );
}
