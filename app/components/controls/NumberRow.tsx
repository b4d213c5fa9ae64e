import { useId } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { radius, roomForText, shine, space, textRow, textScale } from '../../../design/theme.ts';
import { Hint } from '../layout/Hint.tsx';
import { TextField } from './TextField.tsx';

interface Props {
  label: string;
  /** Description of the setting. */
  text?: string;
  /** The text as typed. The screen checks it and sets `error`. */
  value: string;
  error?: string | null;
  onChangeText: (text: string) => void;
}

export function NumberRow({ label, text, value, error, onChangeText }: Props) {
  const id = useId();
  return (
    <View>
      <View style={styles.row}>
        <View style={styles.words}>
          <Text as="strong">{label}</Text>
          {text ? <Text as="note">{text}</Text> : null}
        </View>
        <TextField
          value={value}
          onChangeText={onChangeText}
          inputMode="decimal"
          selectTextOnFocus
          aria-label={label}
          isWrong={Boolean(error)}
          aria-describedby={error ? id : undefined}
          style={styles.field}
        />
      </View>
      {error ? (
        <Hint tone="error" id={id}>
          {error}
        </Hint>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { ...textRow, gap: space.m, minHeight: 48 },
  words: roomForText(),
  field: {
    width: 70 * Math.min(textScale, 1.5),
    minHeight: 40,
    paddingHorizontal: space.s,
    textAlign: 'center',
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: shine(0.6),
  },
});
