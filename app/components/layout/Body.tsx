import type { ReactNode } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { space } from '../theme/theme.ts';

/** What scrolls under a header: it fades where it meets it, so no line is cut. */
export const Body = ({ children, gap = 28 }: { children: ReactNode; gap?: number }) => (
  <ScrollView style={styles.fade} contentContainerStyle={[styles.content, { gap }]}>
    {children}
  </ScrollView>
);

const styles = StyleSheet.create({
  fade: { maskImage: 'linear-gradient(transparent, black 20px)' } as object,
  content: { paddingTop: space.l, paddingHorizontal: space.xl, paddingBottom: 40 },
});
