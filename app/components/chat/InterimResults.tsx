import { useEffect, useRef } from 'react';
import { AccessibilityInfo, ScrollView, StyleSheet } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { space } from '../../../design/theme.ts';
import type { InterimResult } from '../../services/chat/context/contextSources.ts';
import { ResultCard } from '../message/ResultCard.tsx';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** Cards with what the agents have found so far, and with the attached documents. */
export function InterimResults({ view }: { view: ChatView }) {
  const { session } = view;
  const results = useChat(view, (state) => state.interimResults);
  useSpokenResults(results);
  if (!results.length) return null;
  const label = results.every(({ documentId }) => documentId) ? 'Remove file' : 'Close results';
  return (
    <ScrollView horizontal style={styles.strip} contentContainerStyle={styles.cards}>
      {/* With the key, a double press on one doesn't press the other. */}
      <IconButton
        key={label}
        icon="ph:x"
        label={label}
        hasBackground
        onPress={() => void session.clearInterimResults()}
      />
      {results.map((result, index) => (
        <ResultCard key={index} {...result} onOpen={(link) => session.openAgentInterimLink(link)} />
      ))}
    </ScrollView>
  );
}

/** Screen readers hear what was done or not done, whatever the reply claims. Found pages would be too much. */
function useSpokenResults(results: readonly InterimResult[]): void {
  const known = useRef(results);
  useEffect(() => {
    const news = results.filter((result) => !known.current.includes(result) && !result.link?.startsWith('http'));
    known.current = results;
    for (const { title, snippet, note } of news) {
      AccessibilityInfo.announceForAccessibility([title, snippet, note].filter(Boolean).join('. '));
    }
  }, [results]);
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  cards: { alignItems: 'center', gap: space.s, paddingHorizontal: space.m, paddingBottom: space.s },
});
