/*
 * Draws a wrapping group of small buttons from a list of strings. It keeps no state: a press hands
 * the string to `onPress`, and the parent changes `chosen` if the press is to show.
 */
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius } from '../../../design/theme.ts';

interface Props {
  /** Name of the group, for screen readers. */
  label: string;
  /**
   * Each string is the React key, the visible text and the value reported, so they must differ
   * from one another.
   */
  options: readonly string[];
  /** Makes them toggle buttons. */
  chosen?: readonly string[];
  /**
   * Called for a pill that is already on as well. Whether that turns it off is up to the parent.
   */
  onPress: (option: string) => void;
}

/** Small buttons in as many rows as they need. */
export const Pills = ({ label, options, chosen, onPress }: Props) => (
  <View role="group" aria-label={label} style={styles.row}>
    {options.map((option) => {
      // Undefined when `chosen` is left out, so `aria-pressed` isn't set and the pill is a plain
      // button. With `chosen` given, it is true or false, even for an empty list.
      const on = chosen?.includes(option);
      return (
        <Press key={option} aria-pressed={on} onPress={() => onPress(option)} style={[styles.pill, on && styles.on]}>
          <Text as="strong" style={on && styles.blue}>
            {option}
          </Text>
        </Press>
      );
    })}
  </View>
);

/**
 * `on` comes after `pill` in the style array, so its border and background colours win.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  pill: {
    minHeight: 36,
    justifyContent: 'center',
    paddingHorizontal: 14,
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.raised,
  },
  on: { borderColor: colour.tintLine, backgroundColor: colour.tint },
  blue: { color: colour.primary },
});
