import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';

const shades = { info: colour.muted, warning: colour.warning, error: colour.error };

interface Props {
  children: string;
  tone?: keyof typeof shades;
  /** Id that connects it with a field. */
  id?: string;
}

/** An explanation, a warning or an error, with an icon. */
export const Hint = ({ children, tone = 'info', id }: Props) => (
  <View id={id} style={styles.line} aria-live={tone === 'error' ? 'polite' : undefined}>
    <Icon name={tone === 'info' ? 'ph:info' : 'ph:warning-circle-fill'} size={18} color={shades[tone]} />
    <Text as="note" style={[styles.text, tone !== 'info' && { color: shades[tone] }]}>
      {children}
    </Text>
  </View>
);

const styles = StyleSheet.create({
  line: { flexDirection: 'row', gap: space.s },
  text: { flex: 1 },
});
