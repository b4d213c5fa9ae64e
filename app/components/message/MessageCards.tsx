import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppImage } from '../pictures/AppImage.tsx';
import { Icon, type IconName } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { colour, radius, space } from '../theme/theme.ts';

interface CardProps {
  icon: IconName | ReactNode;
  title: string;
  children?: ReactNode;
}

const Card = ({ icon, title, children }: CardProps) => (
  <View style={styles.card}>
    <View style={styles.head}>
      {typeof icon === 'string' ? <Icon name={icon as IconName} size={20} color={colour.primary} /> : icon}
      <Text as="strong">{title}</Text>
    </View>
    {children}
  </View>
);

export const ImagePromptCard = ({ prompt }: { prompt: string }) => (
  <Card icon="ph:image" title="Image Generation">
    <Text as="note">{prompt}</Text>
  </Card>
);

export const ToolCallCard = ({ call }: { call: string }) => (
  <Card icon={<AppImage source="apps/mcp/icon.webp" style={styles.tool} />} title="MCP Tool Call">
    <Text as="note">{call}</Text>
  </Card>
);

/** What a character keeps track of: one row for each value. */
export const StatusCard = ({ status }: { status: ReadonlyMap<string, string> }) => (
  <Card icon="ph:chart-bar" title="Status Update">
    {[...status].map(([key, value], index) => (
      <View key={key} style={[styles.pair, index > 0 && styles.divided]}>
        <Text as="note" style={styles.key}>
          {key}
        </Text>
        <Text as="note" style={styles.value}>
          {value}
        </Text>
      </View>
    ))}
  </Card>
);

const styles = StyleSheet.create({
  card: { gap: space.xs, padding: 14, borderRadius: radius.l, backgroundColor: colour.glass },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s, marginBottom: 2 },
  tool: { width: 20, height: 20, borderRadius: 6 },
  pair: { flexDirection: 'row', gap: space.m, paddingVertical: 6 },
  divided: { borderTopWidth: 1, borderTopColor: colour.border },
  key: { flex: 1, color: colour.muted },
  value: { flex: 2, color: colour.text },
});
