/*
 * Shows program text in a box of limited height and keeps its last line in view, with errors in
 * another colour.
 */
import { useRef } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, shade, space, type } from '../../../../design/theme.ts';
import type { Output } from '../../../services/python/PythonWorkshop.ts';

/** The output of a program. It is scrolled to the end, like a terminal. */
export function Console({ text, isError }: Output) {
  const box = useRef<ScrollView>(null);
  // Scrolling waits for the content size to change, because only then is the height of the new
  // text known.
  return (
    <ScrollView
      ref={box}
      onContentSizeChange={() => box.current?.scrollToEnd({ animated: false })}
      style={styles.box}
      contentContainerStyle={styles.content}
      aria-live="polite"
    >
      <Text selectable style={[styles.text, isError && styles.error]}>
        {text}
      </Text>
    </ScrollView>
  );
}

/**
 * The box grows from 64 for short output up to 360 and then scrolls. Long words without spaces
 * break instead of running out of it.
 */
const styles = StyleSheet.create({
  box: {
    maxHeight: 360,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: shade(0.6),
  },
  content: { minHeight: 64, padding: space.l },
  text: { ...type.code, color: colour.text, whiteSpace: 'pre-wrap', overflowWrap: 'anywhere' } as object,
  error: { color: colour.danger },
});
