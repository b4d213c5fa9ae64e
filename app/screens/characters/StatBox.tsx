/*
 * Shows one figure of a character as a pressable box, or an invitation to enable the feature
 * behind it. Whether a value was passed decides the icon colours, whether the number appears and
 * whether the call to enable appears. The box keeps no state and hands a press straight to its
 * caller.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space, textScale } from '../../../design/theme.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';

interface Props {
  iconName: IconName;
  label: string;
  /** Undefined if the feature isn't enabled. */
  value?: number;
  subValue?: string;
  /**
   * Without a handler the box takes the role none and can't be focused, so it reads as plain
   * content.
   */
  onPress?: () => void;
}

/** A number, or a note that its feature is not enabled. */
export function StatBox({ iconName, label, value, subValue, onPress }: Props) {
  // Compared with undefined, not tested for truth, so a value of 0 counts as enabled and is shown
  // as 0.
  const isOn = value !== undefined;
  return (
    <Press role={onPress ? 'button' : 'none'} focusable={Boolean(onPress)} onPress={onPress} style={styles.box}>
      <View style={[styles.icon, isOn && styles.on]}>
        <Icon name={iconName} size={22} color={isOn ? colour.primary : colour.muted} />
      </View>
      <View style={styles.words}>
        {isOn ? <Text as="dialog">{value}</Text> : null}
        <LocalisedText as="note" style={!isOn && styles.quiet}>
          {label}
        </LocalisedText>
        {subValue ? <Text as="small">{subValue}</Text> : null}
        {isOn ? null : (
          <LocalisedText as="strong" style={styles.enable}>
            Enable
          </LocalisedText>
        )}
      </View>
    </Press>
  );
}

/** With larger text, two boxes don't fit into a row. */
const LARGE = 1.4;

/**
 * Two boxes of 46% take 92% of a row and leave 8% for the gap between them. A text scale of
 * exactly 1.4 still gives two per row.
 */
const styles = StyleSheet.create({
  box: {
    flexGrow: 1,
    flexBasis: textScale > LARGE ? '100%' : '46%',
    minWidth: 'min(100%, 140px)' as '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    minHeight: 82,
    padding: space.m,
    borderRadius: radius.l,
    backgroundColor: colour.glass,
  },
  icon: {
    width: 40,
    height: 40,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.m,
    backgroundColor: colour.raised,
  },
  on: { backgroundColor: colour.tint },
  words: { flex: 1, minWidth: 80 },
  quiet: { color: colour.muted },
  enable: { color: colour.primary },
});
