import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { roomForText, space, textRow } from '../../../design/theme.ts';
import { Switch } from './Switch.tsx';

interface Props {
  label: string;
  /** Description of the setting. */
  text?: string;
  value: boolean;
  disabled?: boolean;
  onValueChange: (value: boolean) => void;
}

export const SwitchRow = ({ label, text, value, disabled, onValueChange }: Props) => (
  <View style={styles.row}>
    <View style={styles.words}>
      <Text as="strong">{label}</Text>
      {text ? <Text as="note">{text}</Text> : null}
    </View>
    <Switch label={label} value={value} disabled={disabled} onValueChange={onValueChange} />
  </View>
);

const styles = StyleSheet.create({
  row: { ...textRow, gap: space.m, minHeight: 44 },
  words: roomForText(),
});
