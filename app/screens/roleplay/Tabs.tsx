/*
 * Draws a row of tabs and reports which one is pressed. It keeps no state: the caller holds the
 * open name and must pass the new one back after onChoose, or the marked tab stays the same. Tabs
 * that don't fit wrap onto another row.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, space } from '../../../design/theme.ts';

/**
 * Name is inferred from the caller's values. With the tabs 'my' and 'browse', for example,
 * onChoose receives exactly that union instead of any string.
 */
interface Props<Name extends string> {
  tabs: readonly { name: Name; label: string; icon?: IconName }[];
  open: Name;
  onChoose: (name: Name) => void;
}

/** Tabs above a list. */
export function Tabs<Name extends string>({ tabs, open, onChoose }: Props<Name>) {
  return (
    <View role="tablist" style={styles.tabs}>
      {tabs.map(({ name, label, icon }) => {
        const isOpen = name === open;
        return (
          <Press key={name} role="tab" aria-selected={isOpen} onPress={() => onChoose(name)} style={styles.tab}>
            <View style={styles.label}>
              {icon ? <Icon name={icon} size={20} color={isOpen ? colour.text : colour.soft} /> : null}
              <Text as="heading" style={[styles.name, onPicture, isOpen ? styles.current : styles.other]}>
                {label}
              </Text>
            </View>
            <View style={[styles.line, isOpen && styles.blue]} />
          </Press>
        );
      })}
    </View>
  );
}

/**
 * The line has its height in both states and blue adds only the colour, so choosing a tab doesn't
 * move the labels up or down.
 */
const styles = StyleSheet.create({
  tabs: { flexShrink: 1, flexDirection: 'row', flexWrap: 'wrap', columnGap: space.xl },
  tab: { maxWidth: '100%', minHeight: 44, justifyContent: 'center', gap: 4 },
  label: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1 },
  current: { fontWeight: '700' },
  other: { fontWeight: '500', color: colour.soft },
  line: { height: 3, borderRadius: 2 },
  blue: { backgroundColor: colour.primary },
});
