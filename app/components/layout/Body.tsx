import type { RefObject } from 'react';
import { ScrollView, type ScrollViewProps, StyleSheet } from 'react-native';
import { fadeEdges, space } from '../theme/theme.ts';

interface Props extends Omit<ScrollViewProps, 'style'> {
  ref?: RefObject<ScrollView | null>;
  /** Between its parts. */
  gap?: number;
}

/** What scrolls under a header: it fades where it meets it, so no line is cut. */
export const Body = ({ gap = 28, contentContainerStyle, ...rest }: Props) => (
  <ScrollView {...rest} style={styles.fade} contentContainerStyle={[styles.content, { gap }, contentContainerStyle]} />
);

const styles = StyleSheet.create({
  fade: fadeEdges(),
  content: { paddingTop: space.l, paddingHorizontal: space.xl, paddingBottom: 40 },
});
