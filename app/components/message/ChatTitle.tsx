import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, space } from '../../../design/theme.ts';
import { shortenString } from '../../services/utils/text.ts';
import { useIsNarrow } from '../layout/useIsNarrow.ts';

interface Props {
  title: string;
  onBack: () => void;
  onRename?: () => void;
  /** The title glows. */
  glows?: boolean;
  /** Slides out of view. */
  isAway?: boolean;
  /** Buttons at the right. */
  end?: ReactNode;
}

const LENGTH = 20;

/** The header over the messages. */
export function ChatTitle({ title, onBack, onRename, glows, isAway, end }: Props) {
  const isNarrow = useIsNarrow();
  const tone = glows ? colour.primary : colour.text;
  return (
    <View aria-hidden={isAway} style={[styles.header, isNarrow && styles.lines, isAway && styles.away]}>
      <View style={[styles.title, isNarrow && styles.line, glows && styles.glowing, !onRename && styles.alone]}>
        <IconButton icon="ph:caret-left" label="Back" color={tone} onPress={onBack} />
        <Text as="label" role="heading" aria-level={1} numberOfLines={1} style={[styles.name, { color: tone }]}>
          {shortenString(title, LENGTH)}
        </Text>
        {onRename ? (
          <IconButton
            icon="ph:pencil-simple"
            label="Rename"
            size={18}
            color={glows ? colour.primary : colour.muted}
            onPress={onRename}
          />
        ) : null}
      </View>
      {end}
    </View>
  );
}

const styles = StyleSheet.create({
  header: {
    position: 'absolute',
    top: space.m,
    left: space.m,
    right: space.m,
    flexDirection: 'row',
    justifyContent: 'space-between',
    gap: space.m,
    pointerEvents: 'box-none',
    transitionProperty: 'transform, visibility',
    transitionDuration: '300ms',
  },
  // The buttons are below a title that would be cut beside them.
  lines: { left: space.s, right: space.s, columnGap: space.xs, flexWrap: 'wrap', justifyContent: 'flex-end' },
  line: { flexGrow: 1 },
  away: { transform: [{ translateY: -150 }], visibility: 'hidden' },
  title: {
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    borderRadius: radius.full,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  alone: { paddingRight: space.l },
  glowing: { borderColor: colour.tintLine, boxShadow: `0 0 16px ${colour.tintLine}` },
  name: { flexShrink: 1 },
});
