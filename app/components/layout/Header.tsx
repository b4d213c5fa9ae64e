import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../controls/IconButton.tsx';
import { Text } from '../text/Text.tsx';
import { colour, onPicture } from '../theme/theme.ts';

interface Props {
  title: string;
  /** The screen speaks for itself: the title is for screen readers and the window. */
  hidesTitle?: boolean;
  /** In small type after the title: a version, a count. */
  aside?: string;
  /** One line under the title. */
  text?: string;
  /** Without it there is no arrow. */
  onBack?: () => void;
  /** In the arrow's place on a screen without a way back: opens the chat history. */
  onMenu?: () => void;
  /** Icon buttons at the right. */
  children?: ReactNode;
}

/** The head of a screen. */
export function Header({ title, hidesTitle, aside, text, onBack, onMenu, children }: Props) {
  return (
    <View style={[styles.header, !onBack && !onMenu && styles.rootLevel]}>
      {onBack ? <IconButton icon="ph:caret-left" label="Back" onPress={onBack} style={styles.back} /> : null}
      {onMenu ? <IconButton icon="ph:list" label="Chat history" onPress={onMenu} style={styles.back} /> : null}
      <View style={styles.words}>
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
      {children}
    </View>
  );
}

// The arrow's glyph stands 15 from the top and 20 from the left.
const styles = StyleSheet.create({
  header: { flexDirection: 'row', minHeight: 54, paddingTop: 5, paddingLeft: 55, paddingRight: 10 },
  rootLevel: { paddingLeft: 20 },
  back: { position: 'absolute', top: 5, left: 10 },
  words: { flex: 1, gap: 2, paddingTop: 8 },
  text: { color: colour.soft },
  unseen: { opacity: 0 },
});
