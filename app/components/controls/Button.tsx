import { ActivityIndicator, StyleSheet } from 'react-native';
import { Icon, type IconName } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { colour, onFill, radius, space } from '../theme/theme.ts';
import { Press } from './Press.tsx';

interface Props {
  children: string;
  /** A screen has one `main` button at most. */
  kind?: 'main' | 'quiet' | 'danger';
  /** Tinted instead of filled, for what stands beside or below the main action. */
  soft?: boolean;
  icon?: IconName;
  /** In a dialog's row: as wide as its neighbours, with a smaller label. */
  share?: boolean;
  disabled?: boolean;
  /** Its work is under way: it shows a spinner and takes no press. */
  busy?: boolean;
  onPress?: () => void;
}

const inks = { main: colour.primary, quiet: colour.text, danger: colour.danger };

export function Button({ children, kind = 'main', soft, icon, share, disabled, busy, onPress }: Props) {
  const ink = soft ? inks[kind] : colour.text;
  return (
    <Press
      onPress={onPress}
      disabled={disabled || busy}
      aria-busy={busy}
      style={[styles.button, styles[kind], soft && tints[kind], share && styles.share]}
    >
      {busy ? <ActivityIndicator size={20} color={ink} /> : icon ? <Icon name={icon} size={20} color={ink} /> : null}
      <Text as={share ? 'strong' : 'label'} style={[styles.label, { color: ink }, kind !== 'quiet' && !soft && onFill]}>
        {children}
      </Text>
    </Press>
  );
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    minHeight: 48,
    paddingVertical: 13,
    paddingHorizontal: space.l,
    borderRadius: radius.m,
  },
  share: { flex: 1 },
  label: { flexShrink: 1, textAlign: 'center' },
  main: { backgroundColor: colour.primary },
  quiet: { backgroundColor: colour.field },
  danger: { backgroundColor: colour.danger },
});

const tints = StyleSheet.create({
  main: { backgroundColor: colour.tint },
  quiet: { backgroundColor: colour.raised },
  danger: { backgroundColor: colour.dangerTint },
});
