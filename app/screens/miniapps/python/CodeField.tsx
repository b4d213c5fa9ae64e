import { useRef } from 'react';
import { ScrollView, StyleSheet } from 'react-native';
import { colour, elevation, radius, type } from '../../../../design/theme.ts';
import { TextField } from '../../../components/controls/TextField.tsx';
import { CodeLines } from '../../../components/Markdown/CodeLines.web.tsx';
import { type Edit, pressEnter, pressTab } from '../../../services/python/typing.ts';

interface Props {
  value: string;
  onChangeText: (text: string) => void;
  language: string;
  /** Label for screen readers. */
  label: string;
  placeholder: string;
}

/** A code editor with colours. A text field with transparent text covers the coloured code. */
export function CodeField({ language, label, ...field }: Props) {
  const keys = useEditorKeys();
  return (
    <ScrollView horizontal style={styles.paper} contentContainerStyle={styles.lines}>
      <CodeLines code={field.value} language={language} />
      <TextField
        {...field}
        {...keys}
        multiline
        autoCapitalize="none"
        autoCorrect={false}
        spellCheck={false}
        placeholderTextColor={colour.inkQuiet}
        aria-label={label}
        style={styles.field}
      />
    </ScrollView>
  );
}

/**
 * Tab and Enter work as in other code editors. Before the first change, Tab moves to the next element. Shift+Tab leaves
 * the field if there is no indentation to remove.
 */
function useEditorKeys() {
  const isWriting = useRef(false);
  return {
    onClick: () => {
      isWriting.current = true;
    },
    onBlur: () => {
      isWriting.current = false;
    },
    onKeyPress(event: { nativeEvent: { key: string }; preventDefault(): void }) {
      const { key, shiftKey, target } = event.nativeEvent as KeyboardEvent & {
        target: HTMLTextAreaElement;
      };
      if (key !== 'Tab' && key !== 'Shift') isWriting.current = true;
      const { value, selectionStart: start, selectionEnd: end } = target;
      let edit: Edit | null = null;
      if (key === 'Enter') edit = pressEnter(value, start, end);
      else if (key === 'Tab' && isWriting.current) edit = pressTab(value, start, end, shiftKey);
      if (!edit) return;
      replace(target, edit);
      event.preventDefault();
    },
  };
}

/** Inserts text like typing, so that the browser can undo it and sends the usual events. */
function replace(field: HTMLTextAreaElement, { from, to, text, selected }: Edit): void {
  field.setSelectionRange(from, to);
  document.execCommand(text ? 'insertText' : 'delete', false, text);
  field.setSelectionRange(...selected);
}

const EDGE = 14;

const styles = StyleSheet.create({
  paper: { borderRadius: radius.l, backgroundColor: colour.paper, ...elevation.card },
  lines: { minWidth: '100%', minHeight: 160, padding: EDGE },
  field: {
    ...type.code,
    position: 'absolute',
    inset: 0,
    padding: EDGE,
    color: 'transparent',
    caretColor: colour.black,
    whiteSpace: 'pre',
    overflow: 'hidden',
    resize: 'none',
  } as object,
});
