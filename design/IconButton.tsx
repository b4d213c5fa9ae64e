import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from './Icon.tsx';
import { Press, type PressProps } from './Press.tsx';
import { colour, elevation, radius } from './theme.ts';
import { t } from './translation.ts';

/** A double tap on them removes one item, not also the next one, which has moved there. */
const REMOVING: readonly IconName[] = ['ph:trash', 'ph:x'];

interface Props extends Omit<PressProps, 'children'> {
  icon: IconName;
  /** Label for screen readers. */
  label: string;
  size?: number;
  color?: string;
  /** Adds a round background, for icons on pictures. */
  hasBackground?: boolean;
  /** Enlarges the touch area of small buttons, which should be 44 in total. Browsers ignore `hitSlop`. */
  touchMargin?: number;
}

export function IconButton({ icon, label, size = 24, color, hasBackground, touchMargin = 0, style, ...rest }: Props) {
  return (
    <Press
      aria-label={t(label)}
      dataSet={{ removes: REMOVING.includes(icon) || undefined }}
      {...rest}
      style={[styles.button, hasBackground && styles.hasBackground, style]}
    >
      <Icon name={icon} size={size} color={color} />
      {touchMargin > 0 ? <View style={{ position: 'absolute', inset: -touchMargin }} /> : null}
    </Press>
  );
}

const styles = StyleSheet.create({
  button: { width: 44, height: 44, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
  hasBackground: { backgroundColor: colour.glass, borderWidth: 1, borderColor: colour.hairline, ...elevation.card },
});
