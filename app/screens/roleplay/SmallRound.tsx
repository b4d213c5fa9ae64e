/*
 * Fixes the look of an IconButton, leaving icon, label and press handler to the caller. The fixed
 * props come after the spread, so they win over it.
 */
import { StyleSheet } from 'react-native';
import type { IconName } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour } from '../../../design/theme.ts';

interface Props {
  icon: IconName;
  label: string;
  onPress: () => void;
}

/** A small round button for headings. */
export const SmallRound = (props: Props) => (
  <IconButton {...props} size={20} touchMargin={4} color={colour.primary} style={styles.button} />
);

const styles = StyleSheet.create({ button: { width: 36, height: 36, marginLeft: 6, backgroundColor: colour.tint } });
