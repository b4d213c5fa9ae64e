import { Switch as NativeSwitch, StyleSheet, View } from 'react-native';
import { colour, radius } from '../../../design/theme.ts';

interface Props {
  value: boolean;
  onValueChange: (value: boolean) => void;
  /** Label for screen readers. */
  label: string;
  disabled?: boolean;
}

export const Switch = ({ value, onValueChange, label, disabled }: Props) => (
  <View style={disabled && styles.disabled}>
    <View style={[styles.edge, !value && styles.off]} />
    <NativeSwitch
      value={value}
      onValueChange={onValueChange}
      disabled={disabled}
      aria-label={label}
      thumbColor={colour.text}
      trackColor={{ false: colour.border, true: colour.primary }}
      style={styles.size}
    />
  </View>
);

const styles = StyleSheet.create({
  size: { height: 24, width: 46 },
  disabled: { opacity: 0.3 },
  // The track is narrower than the thumb.
  edge: { position: 'absolute', top: 3.6, bottom: 3.6, left: 0, right: 0, borderRadius: radius.full },
  // Keeps the track visible on pictures.
  off: { boxShadow: `0 0 0 1px ${colour.muted}` },
});
