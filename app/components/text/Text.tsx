import { Text as NativeText, type TextProps as NativeTextProps, StyleSheet } from 'react-native';
import { interfaceLanguage } from '../../i18n/translation.ts';
import { type TypeName, textScale, type } from '../theme/theme.ts';

export interface TextProps extends NativeTextProps {
  /** One of the named styles. */
  as?: TypeName;
  /** For labels in boxes of a fixed size: grows with the phone's text size up to 1.3 times. */
  boxed?: boolean;
}

const LARGEST_BOXED = 1.3;

/** Their signs are as high as the line is, and need more air between the lines. */
const SQUARE_SCRIPTS = ['zh', 'ja', 'ko'];
const AIR = 1.08;

export function Text({ as = 'body', boxed, style, ...rest }: TextProps) {
  const own = boxed ? boxedStyles : SQUARE_SCRIPTS.includes(interfaceLanguage()) ? airyStyles : styles;
  return <NativeText {...rest} style={[own[as], style]} />;
}

const styles = StyleSheet.create(type);

const airyStyles = StyleSheet.create(
  Object.fromEntries(
    Object.entries(type).map(([name, { lineHeight = 23, ...rest }]) => [
      name,
      { ...rest, lineHeight: Math.round(lineHeight * AIR), letterSpacing: 0 },
    ]),
  ) as typeof type,
);

const shrink = Math.min(1, LARGEST_BOXED / textScale);
const boxedStyles = StyleSheet.create(
  Object.fromEntries(
    Object.entries(type).map(([name, { fontSize = 16, lineHeight = 23, ...rest }]) => [
      name,
      { ...rest, fontSize: fontSize * shrink, lineHeight: lineHeight * shrink },
    ]),
  ) as typeof type,
);
