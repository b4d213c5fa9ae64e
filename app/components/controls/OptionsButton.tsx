import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, radius } from '../../../design/theme.ts';

interface Props {
  /** Label for screen readers. */
  label: string;
  /** Filters are active. */
  isOn?: boolean;
  onPress: () => void;
}

/** Opens sorting and filters. Used beside search fields. */
export const OptionsButton = ({ label, isOn, onPress }: Props) => (
  <View>
    <IconButton
      icon="ph:dots-three-vertical-bold"
      label={label}
      size={22}
      color={isOn ? colour.primary : colour.text}
      touchMargin={2}
      onPress={onPress}
      style={[styles.button, isOn && styles.on]}
    />
    {isOn ? <View style={styles.dot} /> : null}
  </View>
);

const styles = StyleSheet.create({
  button: {
    width: 42,
    height: 42,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.fieldLine,
    backgroundColor: colour.black,
  },
  on: { borderColor: colour.primary, backgroundColor: colour.tint },
  dot: {
    position: 'absolute',
    top: -4,
    right: -4,
    width: 12,
    height: 12,
    borderRadius: radius.full,
    backgroundColor: colour.primary,
    pointerEvents: 'none',
  },
});
