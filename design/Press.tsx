import type { Ref } from 'react';
import { Pressable, type PressableProps, type StyleProp, StyleSheet, type View, type ViewStyle } from 'react-native';
import { motion } from './theme.ts';

export type PressProps = Omit<PressableProps, 'style'> & { style?: StyleProp<ViewStyle>; ref?: Ref<View> };

/** Base of everything that can be pressed. It shrinks slightly while it is pressed. */
export function Press({ style, disabled, ...rest }: PressProps) {
  return (
    <Pressable
      role="button"
      disabled={disabled}
      {...rest}
      style={({ pressed }) => [styles.press, style, pressed && styles.pressed, disabled && styles.disabled]}
    />
  );
}

const styles = StyleSheet.create({
  press: {
    transitionProperty: 'transform, opacity',
    transitionDuration: `${motion.touch}ms`,
    transitionTimingFunction: motion.curve,
    userSelect: 'none',
  },
  pressed: { transform: [{ scale: 0.97 }], opacity: 0.8 },
  disabled: { opacity: 0.3 },
});
