import type { Tokens } from 'marked';
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { colour, radius } from '../theme/theme.ts';

interface Props {
  table: Tokens.Table;
  /** Draws a cell's text. */
  cell: (cell: Tokens.TableCell, head: boolean) => ReactNode;
}

/** Columns as wide as their text, up to a limit; the whole scrolls sideways. */
export const Table = ({ table, cell }: Props) => (
  <ScrollView horizontal style={styles.frame}>
    <View
      role="table"
      style={[styles.grid, { gridTemplateColumns: `repeat(${table.header.length}, fit-content(240px))` } as object]}
    >
      {[table.header, ...table.rows].map((row, r) => (
        <View key={r} role="row" style={styles.row}>
          {row.map((one, c) => (
            <View
              key={c}
              role={r === 0 ? ('columnheader' as never) : 'cell'}
              style={[styles.cell, r === 0 && styles.head, r > 0 && styles.below, c > 0 && styles.beside]}
            >
              {cell(one, r === 0)}
            </View>
          ))}
        </View>
      ))}
    </View>
  </ScrollView>
);

// A grid keeps the columns in line; React Native's types don't know it.
const styles = StyleSheet.create({
  frame: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    flexGrow: 0,
    borderRadius: radius.s,
    borderWidth: 1,
    borderColor: colour.hairline,
  },
  grid: { display: 'grid' } as object,
  row: { display: 'contents' },
  cell: { paddingHorizontal: 10, paddingVertical: 7 },
  head: { backgroundColor: colour.raised },
  below: { borderTopWidth: 1, borderTopColor: colour.hairline },
  beside: { borderLeftWidth: 1, borderLeftColor: colour.hairline },
});
