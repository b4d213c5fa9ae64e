import { Pressable, StyleSheet } from 'react-native';
import { colour, radius, space } from '../../../design/theme.ts';

interface Props {
  /** Speaker and text, for screen readers. */
  name: string;
  selected: boolean;
  onToggle: () => void;
}

/** Covers the whole message, so that a press anywhere on it selects it. */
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
