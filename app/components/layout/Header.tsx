import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, edge, onPicture } from '../../../design/theme.ts';
import { useIsNarrow } from './useIsNarrow.ts';

interface Props {
  title: string;
  /** Hides the title. Screen readers and the window title still use it. */
  hidesTitle?: boolean;
  /** Small text after the title, such as a version. */
  aside?: string;
  /** A line below the title. */
  text?: string;
  /** Adds a back arrow. */
  onBack?: () => void;
  /** Adds a menu button, which opens the chat history. For screens without a back arrow. */
  onMenu?: () => void;
  /** Icon buttons at the right. */
  children?: ReactNode;
}

/** The header of a screen. */
export function Header({ title, hidesTitle, aside, text, onBack, onMenu, children }: Props) {
  const isBelow = useIsNarrow() && !hidesTitle && Boolean(children);
  return (
    <View
      style={[
        styles.header,
        !onBack && !onMenu && styles.rootLevel,
        !children && styles.withoutButtons,
        isBelow && styles.lines,
      ]}
    >
      {onBack ? <IconButton icon="ph:caret-left" label="Back" onPress={onBack} style={styles.back} /> : null}
      {onMenu ? <IconButton icon="ph:list" label="Chat history" onPress={onMenu} style={styles.back} /> : null}
      <View style={[styles.words, isBelow && styles.line]}>
        <Text as="title" role="heading" aria-level={1} style={[onPicture, hidesTitle && styles.unseen]}>
          {title}
          {aside ? <Text as="note">{`  ${aside}`}</Text> : null}
        </Text>
        {text ? (
          <Text as="note" style={[onPicture, styles.text]}>
            {text}
          </Text>
        ) : null}
      </View>
      {isBelow ? <View style={styles.besideArrow} /> : null}
      {children}
    </View>
  );
}

// The arrow is 15 from the top and 20 from the left.
const styles = StyleSheet.create({
  header: { flexDirection: 'row', minHeight: 54, paddingTop: 5, paddingLeft: 55, paddingRight: 10 },
  rootLevel: { paddingLeft: 20 },
  withoutButtons: { paddingRight: edge.screen },
  back: { position: 'absolute', top: 5, left: 10 },
  words: { flex: 1, gap: 2, paddingTop: 8 },
  // The title is below the arrow and the buttons.
  lines: { flexWrap: 'wrap', justifyContent: 'flex-end', paddingLeft: edge.screen },
  besideArrow: { width: 1, height: 44 },
  line: { flexBasis: '100%', order: 1 } as object,
  text: { color: colour.soft },
  unseen: { opacity: 0 },
});
