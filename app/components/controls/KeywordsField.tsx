import { StyleSheet, View } from 'react-native';
import { useTranslation } from '../text/Translation.tsx';
import { colour, space } from '../theme/theme.ts';
import { Field } from './Field.tsx';
import { IconButton } from './IconButton.tsx';

interface Props {
  label: string;
  hint?: string;
  value: string;
  onChangeText: (text: string) => void;
  /** Draws others. */
  onDice: () => void;
}

/** What the model is to make a text of. */
export function KeywordsField({ onDice, ...field }: Props) {
  const { t } = useTranslation();
  return (
    <View style={styles.row}>
      <View style={styles.field}>
        <Field multiline {...field} />
      </View>
      <IconButton
        icon="ph:dice-five"
        label={t('Random keywords')}
        color={colour.primary}
        onPress={onDice}
        style={styles.dice}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.s },
  field: { flex: 1 },
  // Beside the field, below its label.
  dice: { marginTop: 28, backgroundColor: colour.tint },
});
