import { ScrollView, StyleSheet, type TextStyle, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius } from '../../../design/theme.ts';
import { useCopy } from '../controls/useCopy.ts';
import { CodeLines } from './CodeLines.web.tsx';

/** A code block with its language and a copy button. */
export function Code({ text, language = '', style }: { text: string; language?: string; style?: TextStyle }) {
  const { isCopied, copy } = useCopy();
  return (
    <View style={styles.paper}>
      <View style={styles.head} dataSet={{ uncopied: true }}>
        <Text as="small" style={styles.language}>
          {language || 'text'}
        </Text>
        <IconButton
          icon={isCopied ? 'ph:check' : 'ph:copy'}
          label="Copy code"
          size={18}
          color={colour.ink}
          style={styles.copy}
          onPress={() => copy(text)}
        />
      </View>
      <ScrollView horizontal contentContainerStyle={styles.body}>
        <CodeLines code={text} language={language.toLowerCase()} overrides={style} />
      </ScrollView>
    </View>
  );
}

const styles = StyleSheet.create({
  paper: { borderRadius: radius.m, backgroundColor: colour.paper, overflow: 'hidden' },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', paddingLeft: 14 },
  language: { color: colour.inkQuiet },
  copy: { width: 44, height: 38 },
  body: { paddingHorizontal: 14, paddingBottom: 14 },
});
