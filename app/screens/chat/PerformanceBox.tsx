import { StyleSheet, View } from 'react-native';
import { Text } from '../../components/text/Text.tsx';
import { colour, radius } from '../../components/theme/theme.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** What the phone and the engine are doing, for those who want to know. */
export function PerformanceBox({ view }: { view: ChatView }) {
  const stats = useChat(view, ({ performance }) => performance);
  if (!stats) return null;
  const lines = [
    `CPU Cores: ${stats.cpuCores}`,
    `CPU Usage: ${(stats.usedCpu / stats.cpuCores).toFixed(0)}%`,
    `RAM Usage: ${stats.usedRam.toFixed(0)}MB`,
    `FPS: ${stats.uiFps.toFixed(0)}`,
    `Prompt: ${stats.prefillTps.toFixed(1)} t/s; Generate: ${stats.decodeTps.toFixed(1)} t/s`,
    `Context usage: ${stats.contextUsage}%`,
  ];
  return (
    <View style={styles.box}>
      <Text as="small">{lines.join('\n')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    position: 'absolute',
    top: 80,
    right: 15,
    padding: 8,
    borderRadius: radius.m,
    backgroundColor: colour.glass,
    pointerEvents: 'none',
  },
});
