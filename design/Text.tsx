import { Text as NativeText, type TextProps as NativeTextProps, StyleSheet } from 'react-native';
import { type TypeName, textScale, type } from './theme.ts';
import { interfaceLanguage } from './translation.ts';

export interface TextProps extends NativeTextProps {
  /** One of the named styles. */
  as?: TypeName;
  /** For labels in boxes of fixed size. Limits the enlargement by the device's text size to 1.3. */
  boxed?: boolean;
}

const MAX_BOXED_SCALE = 1.3;

/** Their characters are higher, so the lines need more space. */
const EAST_ASIAN_LANGUAGES = ['zh', 'ja', 'ko'];
const LINE_HEIGHT_FACTOR = 1.08;

export function Text({ as = 'body', boxed, style, ...rest }: TextProps) {
  const own = boxed ? boxedStyles : EAST_ASIAN_LANGUAGES.includes(interfaceLanguage()) ? eastAsianStyles : styles;
  return <NativeText {...rest} style={[own[as], style]} />;
}

const styles = StyleSheet.create(type);

const eastAsianStyles = StyleSheet.create(
  Object.fromEntries(
    Object.entries(type).map(([name, { lineHeight = 23, ...rest }]) => [
      name,
      { ...rest, lineHeight: Math.round(lineHeight * LINE_HEIGHT_FACTOR), letterSpacing: 0 },
    ]),
  ) as typeof type,
);

const shrink = Math.min(1, MAX_BOXED_SCALE / textScale);
const boxedStyles = StyleSheet.create(
  Object.fromEntries(
    Object.entries(type).map(([name, { fontSize = 16, lineHeight = 23, ...rest }]) => [
      name,
      { ...rest, fontSize: fontSize * shrink, lineHeight: lineHeight * shrink },
    ]),
  ) as typeof type,
);
