import { Pressable, type PressableProps, type StyleProp, StyleSheet, Text, type ViewStyle } from 'react-native';
import { colour, onFill, radius, space, type } from './dialogTheme.ts';
import { Glyph, type GlyphName } from './Glyph.tsx';

type Props = Omit<PressableProps, 'style'> & { style?: StyleProp<ViewStyle> };

/** Everything that can be touched: it sinks a little under the finger. */
export function Press({ style, disabled, ...rest }: Props) {
  return (
    <Pressable
      role="button"
      disabled={disabled}
      {...rest}
      style={({ pressed }) => [styles.press, style, pressed && styles.pressed, disabled && styles.disabled]}
    />
  );
}

export type ButtonKind = 'main' | 'quiet' | 'danger';

interface ButtonProps {
  label: string;
  kind?: ButtonKind;
  disabled?: boolean;
  onPress(): void;
}

export function Button({ label, kind = 'quiet', disabled, onPress }: ButtonProps) {
  return (
    <Press onPress={onPress} disabled={disabled} style={[styles.button, styles[kind]]}>
      <Text style={[type.strong, styles.label, kind !== 'quiet' && onFill]}>{label}</Text>
    </Press>
  );
}

interface GlyphButtonProps {
  glyph: GlyphName;
  label: string;
  style?: StyleProp<ViewStyle>;
  onPress(): void;
}

export function GlyphButton({ glyph, label, style, onPress }: GlyphButtonProps) {
  return (
    <Press aria-label={label} onPress={onPress} style={[styles.glyph, style]}>
      <Glyph name={glyph} size={18} />
    </Press>
  );
}

const styles = StyleSheet.create({
  press: {
    transitionProperty: 'transform, opacity',
    transitionDuration: '120ms',
    transitionTimingFunction: 'cubic-bezier(0.2, 0.8, 0.2, 1)',
  },
  pressed: { transform: [{ scale: 0.97 }], opacity: 0.8 },
  disabled: { opacity: 0.3 },
  button: {
    flexGrow: 1,
    flexBasis: 100,
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    paddingVertical: 12,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
  },
  label: { textAlign: 'center' },
  main: { backgroundColor: colour.primary },
  quiet: { backgroundColor: colour.field },
  danger: { backgroundColor: colour.danger },
  glyph: {
    width: 36,
    height: 36,
    borderRadius: radius.full,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colour.raised,
  },
});
