/*
 * Lays out a pressable card: a head with a leading element, a title and an optional extra, then
 * rows of `StatItem`. The whole card is one button, and the parent decides whether it is selected.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, elevation, radius, roomForText, space, textRow } from '../../../../design/theme.ts';
import { useIsNarrow } from '../../../components/layout/useIsNarrow.ts';
import { type Stat, StatItem } from './StatItem.tsx';

interface Props {
  lead: ReactNode;
  /**
   * Also the accessible name of the card, so it should tell the cards of a list apart.
   */
  title: string;
  /** Element after the title. */
  aside?: ReactNode;
  /**
   * The first label of a row is the React key of that row, and each label is the key of its item.
   * Labels must therefore differ within a row, and first labels between rows.
   */
  rows: readonly (readonly Stat[])[];
  selected: boolean;
  onPress: () => void;
}

/** A card with numbers. A press selects it. */
export const StatCard = ({ lead, title, aside, rows, selected, onPress }: Props) => (
  <Press
    aria-label={title}
    aria-pressed={selected}
    onPress={onPress}
    style={[styles.card, selected && styles.selected]}
  >
    <View style={styles.head}>
      {lead}
      <Text as="label" numberOfLines={useIsNarrow() ? 2 : 1} style={[styles.title, selected && styles.blue]}>
        {title}
      </Text>
      {aside}
    </View>
    {rows.map((stats) => (
      <View key={stats[0]?.label} style={styles.row}>
        {stats.map((stat) => (
          <StatItem key={stat.label} {...stat} />
        ))}
      </View>
    ))}
  </Press>
);

const styles = StyleSheet.create({
  card: {
    gap: space.s,
    padding: 14,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  selected: { borderColor: colour.primary },
  blue: { color: colour.primary },
  head: { ...textRow, gap: 10 },
  title: roomForText(),
  row: { flexDirection: 'row', flexWrap: 'wrap', columnGap: space.l, rowGap: space.s },
});
