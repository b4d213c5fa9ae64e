/*
 * Draws the frame that triggers and tools share: a head with a leading picture, the name and a
 * remove button, then whatever the caller puts inside. It holds no data and hands removal back to
 * the caller. The text styles for the contents are exported from here too.
 */
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, fonts, radius, space } from '../../../design/theme.ts';
import { useIsNarrow } from '../../components/layout/useIsNarrow.ts';
import { t } from '../../i18n/translation.ts';

interface Props {
  lead: ReactNode;
  /**
   * Shown as it is given, so the caller translates it. It also completes the label of the remove
   * button, which tells the buttons of several boxes apart in a screen reader.
   */
  name: string;
  onRemove: () => void;
  children: ReactNode;
}

/** A trigger or a tool in the editor. */
export function PartBox({ lead, name, onRemove, children }: Props) {
  // On a narrow screen the name takes a full line of its own. Its order of 1 puts it after the
  // picture and the button, which share the first line at opposite ends.
  const isNarrow = useIsNarrow();
  return (
    <View role="group" aria-label={name} style={styles.box}>
      <View style={[styles.head, isNarrow && styles.lines]}>
        {lead}
        <Text as="label" style={[styles.name, isNarrow && styles.below]}>
          {name}
        </Text>
        <IconButton
          icon="ph:trash"
          label={`${t('Remove')} ${name}`}
          size={20}
          color={colour.muted}
          touchMargin={4}
          onPress={onRemove}
          style={styles.remove}
        />
      </View>
      {children}
    </View>
  );
}

/**
 * The 20 wide icon in a 36 wide button has (36 - 20) / 2 = 8 of space on each side; the right
 * margin of -8 takes that back.
 */
const styles = StyleSheet.create({
  box: { gap: space.m, padding: 14, borderRadius: radius.l, backgroundColor: colour.raised },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  lines: { flexWrap: 'wrap', justifyContent: 'space-between', rowGap: space.xs },
  name: { flex: 1 },
  below: { flexBasis: '100%', order: 1 } as object,
  remove: { width: 36, height: 36, marginRight: -8 },
});

/** Text fields in the box, for patterns and placeholders. */
export const partStyles = StyleSheet.create({
  code: { fontFamily: fonts.mono, fontSize: 14, backgroundColor: colour.dialog },
  area: { minHeight: 48 },
});
