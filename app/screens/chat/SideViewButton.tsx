import { StyleSheet } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';

/** Moves the avatar beside the messages, and back. */
export function SideViewButton({ view }: { view: ChatView }) {
  const isSideView = useStore(view.store, (state) => state.isSideView);
  const isTalking = useChat(view, ({ voice }) => voice.isOn);
  if (isTalking) return null;
  return (
    <IconButton
      icon={isSideView ? 'ph:user-focus-fill' : 'ph:user-focus'}
      label="Side view"
      hasBackground
      aria-pressed={isSideView}
      color={isSideView ? colour.primary : colour.text}
      onPress={() => view.showFromSide(!isSideView)}
      style={styles.button}
    />
  );
}

const styles = StyleSheet.create({ button: { position: 'absolute', top: 90, right: 20 } });
