import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import type { StoreApi } from 'zustand/vanilla';
import { Text } from '../../../design/Text.tsx';
import { colour, radius } from '../../../design/theme.ts';
import type { ChatState } from '../../services/chat/turns/ChatState.ts';

/** Load of processor and memory, and speed of the engine. */
export function PerformanceBox({ store }: { store: StoreApi<ChatState> }) {
  const stats = useStore(store, ({ performance }) => performance);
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
