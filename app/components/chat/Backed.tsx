import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { radius, shade, space } from '../theme/theme.ts';

/** The ground of a message that stands beside the character's figure. */
export const Backed = ({ children }: { children: ReactNode }) => <View style={styles.backed}>{children}</View>;

const styles = StyleSheet.create({
  backed: { padding: space.m, borderRadius: radius.l, backgroundColor: shade(0.7) },
});
