import { ScrollView, StyleSheet, View } from 'react-native';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { Press } from '../../components/controls/Press.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Text } from '../../components/text/Text.tsx';
import { colour, radius, space } from '../../components/theme/theme.ts';
import type { InterimResult } from '../../services/chat/context/contextSources.ts';
import { truncate } from '../../services/utils/text.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

const LENGTH = 30;

/** What the agents have found so far, as cards to open. */
export function InterimResults({ view }: { view: ChatView }) {
  const { session } = view;
  const results = useChat(view, (state) => state.interimResults);
  if (!results.length) return null;
  return (
    <ScrollView horizontal style={styles.strip} contentContainerStyle={styles.cards}>
      <IconButton icon="ph:x" label="Close results" backed onPress={() => session.clearInterimResults()} />
      {results.map((result, index) => (
        <ResultCard key={index} {...result} onOpen={(link) => session.openAgentInterimLink(link)} />
      ))}
    </ScrollView>
  );
}

function ResultCard({ title, snippet, link, icon, onOpen }: InterimResult & { onOpen: (link: string) => void }) {
  const Box = link ? Press : View;
  return (
    <Box {...(link && { onPress: () => onOpen(link) })} style={styles.card}>
      <AppImage source={icon} style={styles.icon} />
      <View>
        <Text as="strong" numberOfLines={1}>
          {truncate(title, LENGTH)}
        </Text>
        <Text as="small" numberOfLines={1}>
          {truncate(snippet || link || '', LENGTH)}
        </Text>
      </View>
    </Box>
  );
}

const styles = StyleSheet.create({
  strip: { flexGrow: 0 },
  cards: { alignItems: 'center', gap: space.s, paddingHorizontal: space.m, paddingBottom: space.s },
  card: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: 48,
    paddingHorizontal: space.m,
    paddingVertical: space.xs,
    borderRadius: radius.m,
    backgroundColor: colour.glass,
  },
  icon: { width: 24, height: 24, borderRadius: 6, backgroundColor: 'transparent' },
});
