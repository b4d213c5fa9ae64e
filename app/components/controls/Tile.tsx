import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { colour, radius, space } from '../theme/theme.ts';
import { Press } from './Press.tsx';

export interface TileProps {
  icon: IconName;
  label: string;
  /** Something that is switched on: green. Undefined for a plain action. */
  on?: boolean;
  disabled?: boolean;
  onPress?: () => void;
}

/** A square choice in a sheet, three to a row of a phone held upright. */
export function Tile({ icon, label, on, disabled, onPress }: TileProps) {
  return (
    <View style={styles.cell}>
      <Press aria-pressed={on} disabled={disabled} onPress={onPress} style={[styles.tile, on && styles.on]}>
        <Icon name={icon} size={28} color={on ? colour.good : colour.primary} />
        <Text as="strong" boxed numberOfLines={3} style={[styles.label, on && styles.green]}>
          {label}
        </Text>
      </Press>
    </View>
  );
}

export const TileGrid = ({ tiles }: { tiles: TileProps[] }) => (
  <View style={styles.grid}>
    {tiles.map((tile) => (
      <Tile key={tile.label} {...tile} />
    ))}
  </View>
);

const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', margin: -5 },
  cell: { width: '33.33%', maxWidth: 150, padding: 5 },
  tile: {
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    padding: space.s,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colour.raised,
  },
  on: { backgroundColor: colour.goodTint, borderColor: colour.goodLine },
  label: { textAlign: 'center' },
  green: { color: colour.good },
});
