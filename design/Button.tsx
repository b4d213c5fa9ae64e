import { ActivityIndicator, StyleSheet, type View } from 'react-native';
import { Icon, type IconName } from './Icon.tsx';
import { Press } from './Press.tsx';
import { Text } from './Text.tsx';
import { colour, edge, onFill, radius, space } from './theme.ts';

interface Props {
  children: string;
  /** Use only one `main` button on each screen. */
  kind?: 'main' | 'quiet' | 'danger';
  /** Tinted instead of filled, for secondary actions. */
  soft?: boolean;
  icon?: IconName;
  /** For rows of dialog buttons: equal widths and a smaller label. */
  share?: boolean;
  disabled?: boolean;
  /** Shows a spinner and disables the button. */
  busy?: boolean;
  /** For a dialog in which Enter shouldn't press the first button. */
  autoFocus?: boolean;
  /** Added to the label for screen readers, if several buttons have the same label. */
  about?: string;
  onPress?: () => void;
}

const foregrounds = { main: colour.primary, quiet: colour.text, danger: colour.danger };

const focus = (button: View | null) => button?.focus();

export function Button({
  children,
  kind = 'main',
  soft,
  icon,
  share,
  disabled,
  busy,
  autoFocus,
  about,
  onPress,
}: Props) {
  const foreground = soft ? foregrounds[kind] : colour.text;
  return (
    <Press
      ref={autoFocus ? focus : undefined}
      onPress={onPress}
      disabled={disabled || busy}
      aria-busy={busy}
      aria-label={about && `${children}: ${about}`}
      style={[styles.button, styles[kind], soft && tints[kind], share && styles.share]}
    >
      {busy ? (
        <ActivityIndicator size={20} color={foreground} />
      ) : icon ? (
        <Icon name={icon} size={20} color={foreground} />
      ) : null}
      <Text
        as={share ? 'strong' : 'label'}
        style={[styles.label, { color: foreground }, kind !== 'quiet' && !soft && onFill]}
      >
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
    paddingHorizontal: edge.card,
    borderRadius: radius.m,
  },
  // Never narrower than its longest word. A third one has a row of its own in a narrow dialog.
  share: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 'min(100px, 35%)' as '35%',
    minWidth: 'min-content' as unknown as number,
  },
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
