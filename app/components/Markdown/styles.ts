import type { TextStyle, ViewStyle } from 'react-native';

/** Styles that a screen can change, for example to use the user's colours. */
export interface MarkdownStyles {
  body?: TextStyle;
  strong?: TextStyle;
  em?: TextStyle;
  code_inline?: TextStyle;
  fence?: TextStyle;
  blockquote?: ViewStyle;
}
