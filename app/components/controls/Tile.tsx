import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';

export interface TileProps {
  icon: IconName;
  label: string;
  /** Green if true. Undefined for actions without an on/off state. */
  on?: boolean;
  disabled?: boolean;
  onPress?: () => void;
}

/** A square button in a sheet. Three fit into a row in portrait mode, two with a zoom of 200 %. */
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
  cell: { width: 'max(33.33%, min(50%, 96px))', maxWidth: 150, padding: 5 } as object,
  tile: {
    aspectRatio: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    paddingVertical: space.s,
    paddingHorizontal: 'min(8px, 2.5vw)' as unknown as number,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colour.raised,
  },
  on: { backgroundColor: colour.goodTint, borderColor: colour.goodLine },
  label: { textAlign: 'center' },
  green: { color: colour.good },
});
