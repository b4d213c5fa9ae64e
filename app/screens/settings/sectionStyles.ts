import { StyleSheet } from 'react-native';
import { colour, space } from '../../components/theme/theme.ts';

export const styles = StyleSheet.create({
  /** A label with what it names below it. */
  control: { gap: space.m, paddingVertical: 10 },
  /** Under the words of a row that acts. */
  status: { marginLeft: 48, marginBottom: 6, color: colour.text },
  contacts: { flexDirection: 'row', gap: space.m },
});
