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
  /** What it is for, where several have the same words: screen readers say it too. */
  about?: string;
  onPress?: () => void;
}

const inks = { main: colour.primary, quiet: colour.text, danger: colour.danger };

export function Button({ children, kind = 'main', soft, icon, share, disabled, busy, about, onPress }: Props) {
  const ink = soft ? inks[kind] : colour.text;
  return (
    <Press
      onPress={onPress}
      disabled={disabled || busy}
      aria-busy={busy}
      aria-label={about && `${children}: ${about}`}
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
  // Never narrower than its longest word.
  share: { flex: 1, minWidth: 'min-content' as unknown as number },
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
