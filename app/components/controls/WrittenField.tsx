import type { ComponentProps } from 'react';
import { StyleSheet, View } from 'react-native';
import { colour, space } from '../theme/theme.ts';
import { Field } from './Field.tsx';
import { IconButton } from './IconButton.tsx';
import { SummariseButton } from './SummariseButton.tsx';

interface Props extends ComponentProps<typeof Field> {
  value: string;
  onChangeText: (text: string) => void;
  /** What the star does. */
  writeLabel: string;
  onWrite: () => void;
}

/** A longer text, which the chat model can write and the summariser shorten. */
export const WrittenField = ({ writeLabel, onWrite, ...field }: Props) => (
  <View style={styles.row}>
    <View style={styles.field}>
      <Field multiline {...field} />
    </View>
    <View style={[styles.buttons, field.label ? styles.belowLabel : null]}>
      <IconButton
        icon="ph:star-four-fill"
        label={writeLabel}
        color={colour.primary}
        onPress={onWrite}
        style={styles.star}
      />
      <SummariseButton text={field.value} onSummary={field.onChangeText} />
    </View>
  </View>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.s },
  field: { flex: 1 },
  buttons: { gap: space.s },
  belowLabel: { marginTop: 28 },
  star: { backgroundColor: colour.tint },
});
