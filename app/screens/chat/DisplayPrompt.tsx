import { ChatMsgComponent } from '../../components/message/ChatMsgComponent.tsx';
import type { Character } from '../../models/characters/Character.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';
import { useMessageColours } from './useMessageColours.ts';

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
