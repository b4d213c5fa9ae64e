import type { Tokens } from 'marked';
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { colour, radius } from '../../../design/theme.ts';

interface Props {
  table: Tokens.Table;
  /** Renders the text of a cell. */
  cell: (cell: Tokens.TableCell, head: boolean) => ReactNode;
}

/** A table that scrolls horizontally. Columns are as wide as their text, up to a limit. */
export const Table = ({ table, cell }: Props) => (
  <ScrollView horizontal style={styles.frame}>
    <View role="table">
      <div style={{ display: 'grid', gridTemplateColumns: `repeat(${table.header.length}, fit-content(240px))` }}>
        {[table.header, ...table.rows].map((row, r) => (
          <View key={r} role="row" style={styles.row}>
            {row.map((one, c) => (
              <View
                key={c}
                role={r === 0 ? 'columnheader' : 'cell'}
                style={[styles.cell, r === 0 && styles.head, r > 0 && styles.below, c > 0 && styles.beside]}
              >
                {cell(one, r === 0)}
              </View>
            ))}
          </View>
        ))}
      </div>
    </View>
  </ScrollView>
);

const styles = StyleSheet.create({
  frame: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    flexGrow: 0,
    borderRadius: radius.s,
    borderWidth: 1,
    borderColor: colour.hairline,
  },
  row: { display: 'contents' },
  cell: { paddingHorizontal: 10, paddingVertical: 7 },
  head: { backgroundColor: colour.raised },
  below: { borderTopWidth: 1, borderTopColor: colour.hairline },
  beside: { borderLeftWidth: 1, borderLeftColor: colour.hairline },
});
