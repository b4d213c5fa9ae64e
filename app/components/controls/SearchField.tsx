import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, radius, space, textScale, type } from '../../../design/theme.ts';
import { TextField } from './TextField.tsx';

interface Props {
  value: string;
  onChangeText: (text: string) => void;
  placeholder: string;
}

export const SearchField = ({ value, onChangeText, placeholder }: Props) => (
  <View style={styles.bar}>
    <Icon name="ph:magnifying-glass" size={18} color={colour.secondaryText} />
    <TextField
      value={value}
      onChangeText={onChangeText}
      placeholder={placeholder}
      enterKeyHint="search"
      style={styles.field}
    />
    {value ? (
      <IconButton
        icon="ph:x"
        label="Clear"
        size={16}
        color={colour.secondaryText}
        style={styles.clear}
        onPress={() => onChangeText('')}
      />
    ) : null}
  </View>
);

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: 40,
    paddingLeft: space.m,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.fieldLine,
    backgroundColor: colour.black,
  },
  field: {
    ...type.note,
    fontSize: 13 * textScale,
    color: colour.text,
    flex: 1,
    minHeight: 40,
  },
  clear: { width: 40, height: 38 },
});
