import { Children, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { colour, edge, elevation, radius } from '../../../design/theme.ts';

/** A panel with related settings, separated by lines. */
export const Group = ({ children }: { children: ReactNode }) => (
  <View style={styles.group}>
    {Children.toArray(children).map((row, i) => (
      <View key={i} style={[styles.row, i > 0 && styles.line]}>
        {row}
      </View>
    ))}
  </View>
);

const styles = StyleSheet.create({
  group: {
    paddingHorizontal: edge.card,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  row: { paddingVertical: 6 },
  line: { borderTopWidth: 1, borderTopColor: colour.raised },
});
