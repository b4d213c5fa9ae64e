import { Pressable, StyleSheet } from 'react-native';
import { colour, radius, space } from '../theme/theme.ts';

interface Props {
  /** Who says what. */
  name: string;
  selected: boolean;
  onToggle: () => void;
}

/** Lies over a whole message: while messages are selected, a press anywhere on one counts. */
export const SelectArea = ({ name, selected, onToggle }: Props) => (
  <Pressable
    role="checkbox"
    aria-checked={selected}
    aria-label={name}
    onPress={onToggle}
    style={({ pressed }) => [styles.area, (selected || pressed) && styles.lit]}
  />
);

const styles = StyleSheet.create({
  area: { position: 'absolute', inset: -space.s, borderRadius: radius.l },
  lit: { backgroundColor: colour.tint },
});
