import type { RefObject } from 'react';
import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';
import { fadeEdges, space } from '../theme/theme.ts';

interface Props extends Omit<ScrollViewProps, 'style'> {
  ref?: RefObject<ScrollView | null>;
  /** Between its parts. */
  gap?: number;
  /** Buttons stand below it: it fades there too. */
  aboveButtons?: boolean;
}

/** What scrolls under a header: it fades where it meets it, so no line is cut. */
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
  content: { paddingTop: space.l, paddingHorizontal: space.xl, paddingBottom: 40 },
});
