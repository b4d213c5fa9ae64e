import { StyleSheet, TextInput, View } from 'react-native';
import { Icon } from '../pictures/Icon.tsx';
import { colour, radius, space, textScale, type } from '../theme/theme.ts';
import { IconButton } from './IconButton.tsx';

interface Props {
  value: string;
  onChangeText: (text: string) => void;
  placeholder: string;
  onSubmit?: () => void;
}

export const SearchField = ({ value, onChangeText, placeholder, onSubmit }: Props) => (
  <View style={styles.bar}>
    <Icon name="ph:magnifying-glass" size={18} color={colour.secondaryText} />
    <TextInput
      value={value}
      onChangeText={onChangeText}
      onSubmitEditing={onSubmit}
      placeholder={placeholder}
      placeholderTextColor={colour.secondaryText}
      aria-label={placeholder}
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
    borderColor: 'rgba(211, 211, 211, 0.8)',
    backgroundColor: '#000000',
  },
  field: {
    ...type.note,
    fontSize: 13 * textScale,
    color: colour.text,
    flex: 1,
    minWidth: 0,
    minHeight: 40,
    outlineStyle: 'none',
  } as object,
  clear: { width: 40, height: 38 },
});
