import { StyleSheet } from 'react-native';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';

/** The assistant's picture. It is blurred behind messages. */
export function AssistantPicture({ view }: { view: ChatView }) {
  const isQuiet = useChat(
    view,
    ({ voice, entries, streaming }) => !voice.isOn && (entries.length > 0 || streaming !== null),
  );
  return <AppImage source="mesh.png" fit="contain" style={[styles.mesh, isQuiet && styles.quiet]} />;
}

const styles = StyleSheet.create({
  mesh: {
    position: 'absolute',
    top: 150,
    alignSelf: 'center',
    width: '100%',
    maxWidth: 500,
    aspectRatio: 393 / 350,
    backgroundColor: 'transparent',
    transitionProperty: 'opacity, filter',
    transitionDuration: '500ms',
  },
  quiet: { opacity: 0.22, filter: 'blur(28px)' },
});
