/*
 * Draws a pressable row with a badge or an element of the caller, a label and an optional second
 * line. The flags `busy`, `done`, `danger` and `opens` change only its look, apart from `busy`,
 * which also blocks pressing. The row keeps no state, so the caller sets the flags as its action
 * goes on.
 */
import type { ReactNode } from 'react';
import { ActivityIndicator, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { useIsNarrow } from '../layout/useIsNarrow.ts';

interface Props {
  /** An icon name or an element. */
  lead: IconName | ReactNode;
  label: string;
  /** Description or status. */
  text?: string;
  /** Opens another screen: shows an arrow and a white label. */
  opens?: boolean;
  danger?: boolean;
  busy?: boolean;
  /** Shows a green check mark after success. */
  done?: boolean;
  onPress: () => void;
}

/** A row with an action, for use in a `Group`. */
export function ActionRow({ lead, label, text, opens, danger, busy, done, onPress }: Props) {
  const isNarrow = useIsNarrow();
  // Success outranks danger: a row with both flags turns green. The badge follows the same order,
  // since its green style comes after the red one.
  const shade = done ? colour.good : danger ? colour.danger : colour.primary;
  // An element as `lead` is drawn as it is, so the spinner and the check mark appear only with an
  // icon name. The label takes the colour in both cases, unless the row opens a screen.
  return (
    <Press onPress={onPress} disabled={busy} aria-busy={busy} style={[styles.row, text ? styles.top : null]}>
      {typeof lead === 'string' ? (
        <View style={[styles.badge, danger && styles.red, done && styles.green]}>
          {busy ? (
            <ActivityIndicator size={20} color={shade} />
          ) : (
            <Icon name={done ? 'ph:check-bold' : (lead as IconName)} size={20} color={shade} />
          )}
        </View>
      ) : (
        lead
      )}
      <View style={styles.words}>
        <Text as="label" style={!opens && { color: shade }}>
          {label}
        </Text>
        {text ? <Text as="note">{text}</Text> : null}
      </View>
      {opens && !isNarrow ? <Icon name="ph:caret-right" size={18} color={colour.muted} /> : null}
    </Press>
  );
}

/**
 * Without a second line the badge and the padding need 36 + 2 × 3 = 42, so `minHeight` sets the
 * height of 46. `top` comes later in the style list and replaces the centring and the padding.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.m, minHeight: 46, paddingVertical: 3 },
  top: { alignItems: 'flex-start', paddingVertical: 6 },
  badge: {
    width: 36,
    height: 36,
    borderRadius: 10,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: colour.tint,
  },
  red: { backgroundColor: colour.dangerTint },
  green: { backgroundColor: colour.goodTint },
  words: { flex: 1, gap: 2, borderRadius: radius.s },
});
