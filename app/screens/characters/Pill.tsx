import { StyleSheet } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { truncate } from '../../services/utils/text.ts';

interface Props {
  text: string;
  isSelected: boolean;
  onPress: () => void;
}

/** An option with a text. */
export const Pill = ({ text, isSelected, onPress }: Props) => (
  <Press role="radio" aria-checked={isSelected} onPress={onPress} style={[styles.pill, isSelected && styles.selected]}>
    <Text as="note" numberOfLines={4} style={styles.text}>
      {truncate(text, 300)}
    </Text>
    <Icon
      name={isSelected ? 'ph:check-circle-fill' : 'ph:circle'}
      size={20}
      color={isSelected ? colour.primary : colour.muted}
    />
  </Press>
);

const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 48,
    paddingVertical: space.m,
    paddingHorizontal: space.l,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: 'transparent',
    backgroundColor: colour.glass,
  },
  selected: { borderColor: colour.primary },
  text: { flex: 1, color: colour.text },
});
