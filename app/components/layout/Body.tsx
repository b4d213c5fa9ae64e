import type { RefObject } from 'react';
import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';
import { edge, fadeEdges, space } from '../../../design/theme.ts';

interface Props extends Omit<ScrollViewProps, 'style'> {
  ref?: RefObject<ScrollView | null>;
  /** Space between the elements. */
  gap?: number;
  /** Also fades out at the bottom, for screens with buttons there. */
  aboveButtons?: boolean;
}

/** The scrollable content of a screen. It fades out below the header. */
export const Body = ({ gap = 28, aboveButtons, contentContainerStyle, ...rest }: Props) => (
  <ScrollView
    {...rest}
    style={aboveButtons ? styles.fadeBoth : styles.fade}
    contentContainerStyle={[styles.content, { gap }, contentContainerStyle]}
  />
);

const styles = StyleSheet.create({
  fade: fadeEdges(),
  fadeBoth: fadeEdges(20, 20),
  content: { paddingTop: space.l, paddingHorizontal: edge.screen, paddingBottom: 40 },
});
