import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import type { InterimResult } from '../../services/chat/context/contextSources.ts';
import { AppImage } from '../pictures/AppImage.tsx';

/** A result of an agent, which a press opens. */
export function ResultCard({
  title,
  snippet,
  note,
  link,
  icon,
  onOpen,
}: InterimResult & { onOpen: (link: string) => void }) {
  const Box = link ? Press : View;
  return (
    <Box {...(link && { onPress: () => onOpen(link) })} style={styles.card}>
      <AppImage source={icon} style={styles.icon} />
      <View style={styles.words}>
        <Text as="strong" numberOfLines={1}>
          {title}
        </Text>
        <Text as="small" numberOfLines={1}>
          {snippet || link || ''}
        </Text>
        {note ? <Text as="small">{note}</Text> : null}
      </View>
    </Box>
  );
}

const styles = StyleSheet.create({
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
  words: { maxWidth: 240 },
  icon: { width: 24, height: 24, borderRadius: 6, backgroundColor: 'transparent' },
});
