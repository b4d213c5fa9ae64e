import { ScrollView, StyleSheet, type TextStyle, View } from 'react-native';
import { phone } from '../../../phone/ports/phone.ts';
import { IconButton } from '../controls/IconButton.tsx';
import { Text } from '../text/Text.tsx';
import { colour, radius } from '../theme/theme.ts';
import { CodeLines } from './CodeLines.web.tsx';

/** Code on light paper, with its language and a copy button. */
export const Code = ({ text, language = '', style }: { text: string; language?: string; style?: TextStyle }) => (
  <View style={styles.paper}>
    <View style={styles.head}>
      <Text as="small" style={styles.language}>
        {language || 'text'}
      </Text>
      <IconButton
        icon="ph:copy"
        label="Copy code"
        size={18}
        color="#26384d"
        style={styles.copy}
        onPress={() => void phone.clipboard.setText(text).catch(console.error)}
      />
    </View>
    <ScrollView horizontal contentContainerStyle={styles.body}>
      <CodeLines code={text} language={language.toLowerCase()} overrides={style} />
    </ScrollView>
  </View>
);

const styles = StyleSheet.create({
  paper: { borderRadius: radius.m, backgroundColor: colour.paper, overflow: 'hidden' },
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', paddingLeft: 14 },
  language: { color: '#42546a' },
  copy: { width: 44, height: 38 },
  body: { paddingHorizontal: 14, paddingBottom: 14 },
});
