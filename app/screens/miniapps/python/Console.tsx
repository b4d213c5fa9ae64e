import { ScrollView, StyleSheet } from 'react-native';
import { Text } from '../../../components/text/Text.tsx';
import { colour, radius, shade, space, type } from '../../../components/theme/theme.ts';
import type { Output } from '../../../services/python/PythonWorkshop.ts';

/** What a program has printed. Its lines keep their length. */
export const Console = ({ text, isError }: Output) => (
  <ScrollView horizontal style={styles.box} contentContainerStyle={styles.content} aria-live="polite">
    <Text selectable style={[styles.text, isError && styles.error]}>
      {text}
    </Text>
  </ScrollView>
);

const styles = StyleSheet.create({
  box: {
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: shade(0.6),
  },
  content: { minWidth: '100%', minHeight: 64, padding: space.l },
  text: { ...type.code, color: colour.text, whiteSpace: 'pre' } as object,
  error: { color: colour.danger },
});
