import { Text as NativeText, type TextProps as NativeTextProps, StyleSheet } from 'react-native';
import { type TypeName, textScale, type } from '../theme/theme.ts';

export interface TextProps extends NativeTextProps {
  /** One of the named styles. */
  as?: TypeName;
  /** For labels in boxes of a fixed size: grows with the phone's text size up to 1.3 times. */
  boxed?: boolean;
}

const LARGEST_BOXED = 1.3;

export function Text({ as = 'body', boxed, style, ...rest }: TextProps) {
  return <NativeText {...rest} style={[(boxed ? boxedStyles : styles)[as], style]} />;
}

const styles = StyleSheet.create(type);

const shrink = Math.min(1, LARGEST_BOXED / textScale);
const boxedStyles = StyleSheet.create(
  Object.fromEntries(
    Object.entries(type).map(([name, { fontSize = 16, lineHeight = 23, ...rest }]) => [
      name,
      { ...rest, fontSize: fontSize * shrink, lineHeight: lineHeight * shrink },
    ]),
  ) as typeof type,
);
