import { ScrollView, StyleSheet } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { space } from '../../../design/theme.ts';
import { ResultCard } from '../message/ResultCard.tsx';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** Cards with what the agents have found so far. */
export function InterimResults({ view }: { view: ChatView }) {
  const { session } = view;
  const results = useChat(view, (state) => state.interimResults);
  if (!results.length) return null;
  return (
    <ScrollView horizontal style={styles.strip} contentContainerStyle={styles.cards}>
      <IconButton icon="ph:x" label="Close results" hasBackground onPress={() => session.clearInterimResults()} />
      {results.map((result, index) => (
        <ResultCard key={index} {...result} onOpen={(link) => session.openAgentInterimLink(link)} />
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  cards: { alignItems: 'center', gap: space.s, paddingHorizontal: space.m, paddingBottom: space.s },
});
