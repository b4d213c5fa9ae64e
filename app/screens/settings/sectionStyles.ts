import { StyleSheet } from 'react-native';
import { colour, space } from '../../../design/theme.ts';

export const styles = StyleSheet.create({
  /** A label above its control. */
  control: { gap: space.m, paddingVertical: 10 },
  /** A description below a row's label. */
  status: { marginLeft: 48, marginBottom: 6, color: colour.text },
  contacts: { flexDirection: 'row', gap: space.m },
});
