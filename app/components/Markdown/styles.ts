import type { TextStyle, ViewStyle } from 'react-native';

/** What a screen changes in the looks of its texts: colours chosen by the user, say. */
export interface MarkdownStyles {
  body?: TextStyle;
  strong?: TextStyle;
  em?: TextStyle;
  code_inline?: TextStyle;
  fence?: TextStyle;
  blockquote?: ViewStyle;
}
