import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { radius, shade, space } from '../../../design/theme.ts';

/** The background of a message that is shown beside the avatar. */
export const MessagePanel = ({ children }: { children: ReactNode }) => <View style={styles.panel}>{children}</View>;

const styles = StyleSheet.create({
  panel: { padding: space.m, borderRadius: radius.l, backgroundColor: shade(0.7) },
});
