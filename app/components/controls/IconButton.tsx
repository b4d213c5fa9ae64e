import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../pictures/Icon.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { colour, elevation, radius } from '../theme/theme.ts';
import { Press, type PressProps } from './Press.tsx';

interface Props extends Omit<PressProps, 'children'> {
  icon: IconName;
  /** What it does, for screen readers. */
  label: string;
  size?: number;
  color?: string;
  /** The round backing that keeps the icon readable on a picture. */
  backed?: boolean;
  /** How far the touch area goes beyond a small button: 44 in all. The page ignores `hitSlop`. */
  reach?: number;
}

export function IconButton({ icon, label, size = 24, color, backed, reach = 0, style, ...rest }: Props) {
  const { t } = useTranslation();
  return (
    <Press aria-label={t(label)} {...rest} style={[styles.button, backed && styles.backed, style]}>
      <Icon name={icon} size={size} color={color} />
      {reach > 0 ? <View style={{ position: 'absolute', inset: -reach }} /> : null}
    </Press>
  );
}

const styles = StyleSheet.create({
  button: { width: 44, height: 44, borderRadius: radius.full, alignItems: 'center', justifyContent: 'center' },
  backed: { backgroundColor: colour.glass, borderWidth: 1, borderColor: colour.hairline, ...elevation.card },
});
