import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { Messages } from '../../components/chat/Messages.tsx';
import { useChat } from '../../components/chat/useChat.ts';
import type { Character } from '../../models/characters/Character.ts';
import { DisplayPrompt } from './DisplayPrompt.tsx';

/** The messages, and the space that they leave to the avatar. */
export function MessageList({ view, character }: { view: ChatView; character: Character }) {
  const hasPrompt = useChat(view, (state) => Boolean(state.displayPrompt));
  const isSideView = useStore(view.store, (state) => state.isSideView);
  const isTalking = useChat(view, ({ voice }) => voice.isOn);
  const isAssistant = character.id === 'veyra';
  return (
    <View style={[styles.place, isSideView && styles.beside, isTalking && !isAssistant && styles.gone]}>
      <View style={[styles.figure, isTalking && styles.tall]} />
      <Messages
        view={view}
        character={character}
        beginning={hasPrompt ? <DisplayPrompt view={view} character={character} /> : null}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  place: {
    flex: 1,
    minHeight: 0,
    transitionProperty: 'opacity, visibility',
    transitionDuration: '300ms',
  },
  /** The avatar is at the left. */
  beside: { paddingLeft: 100 },
  /** In voice chat the upper part of the screen is free for the assistant's picture. */
  figure: { flexGrow: 0, transitionProperty: 'flex-grow', transitionDuration: '300ms' },
  tall: { flexGrow: 1.2 },
  gone: { opacity: 0, visibility: 'hidden' },
});
