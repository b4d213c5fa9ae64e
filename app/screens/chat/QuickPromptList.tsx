import { ScrollView, StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, motion, radius, space } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';

/** Prepared messages above the composer. A press puts one into the message field. */
export function QuickPromptList({ view }: { view: ChatView }) {
  const prompts = useChat(view, (state) => state.quickPrompts);
  const isOpen = useStore(view.store, (state) => state.showsQuickPrompts);
  if (!prompts.length) return null;
  return (
    <View aria-hidden={!isOpen} style={[styles.panel, !isOpen && styles.closed]}>
      <ScrollView contentContainerStyle={styles.prompts}>
        {prompts.map((prompt) => (
          <Press
            key={prompt.id}
            style={styles.prompt}
            onPress={() => {
              view.showQuickPrompts(false);
              view.session.onSelectAction(prompt);
            }}
          >
            <Text as="strong">{prompt.title}</Text>
          </Press>
        ))}
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  panel: {
    position: 'absolute',
    bottom: '100%',
    left: space.m,
    right: space.m,
    maxHeight: 300,
    marginBottom: space.s,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.secondaryBg,
    overflow: 'hidden',
    transitionProperty: 'opacity, transform, visibility',
    transitionDuration: `${motion.fade}ms`,
    ...elevation.float,
  },
  closed: { opacity: 0, visibility: 'hidden', transform: [{ translateY: -30 }] },
  prompts: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s, padding: space.m },
  prompt: {
    maxWidth: '100%',
    minHeight: 44,
    justifyContent: 'center',
    paddingHorizontal: space.m,
    paddingVertical: space.s,
    borderRadius: radius.m,
    backgroundColor: colour.raised,
  },
});
