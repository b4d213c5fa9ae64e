import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import type { InterimResult } from '../../services/chat/context/contextSources.ts';
import { truncate } from '../../services/utils/text.ts';
import { AppImage } from '../pictures/AppImage.tsx';

const LENGTH = 30;

/** A result of an agent, which a press opens. */
export function ResultCard({ title, snippet, link, icon, onOpen }: InterimResult & { onOpen: (link: string) => void }) {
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
