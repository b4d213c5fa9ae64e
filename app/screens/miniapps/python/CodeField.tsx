import { ScrollView, StyleSheet } from 'react-native';
import { TextField } from '../../../components/controls/TextField.tsx';
import { CodeLines } from '../../../components/Markdown/CodeLines.web.tsx';
import { colour, elevation, radius, type } from '../../../components/theme/theme.ts';

interface Props {
  value: string;
  onChangeText: (text: string) => void;
  language: string;
  /** For screen readers. */
  label: string;
  placeholder: string;
}

/** Code to write in, with its colours: a field of transparent letters lies over the coloured ones. */
export const CodeField = ({ language, label, ...field }: Props) => (
  <ScrollView horizontal style={styles.paper} contentContainerStyle={styles.lines}>
    <CodeLines code={field.value} language={language} />
    <TextField
      {...field}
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
