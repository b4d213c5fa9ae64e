import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture } from '../../../design/theme.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { truncate } from '../../services/utils/text.ts';

const SHORT = 100;

/** A title with a text, which is shortened until the user expands it. */
export function InfoCard({ title, content }: { title: string; content: string }) {
  const [isWhole, setWhole] = useState(false);
  return (
    <View style={styles.card}>
      <LocalisedText as="strong" style={[onPicture, styles.title]}>
        {title}
      </LocalisedText>
      {content ? (
        <Text style={onPicture}>{isWhole ? content : truncate(content, SHORT)}</Text>
      ) : (
        <LocalisedText style={[onPicture, styles.none]}>No data.</LocalisedText>
      )}
      {content.length > SHORT && !isWhole ? (
        <Press onPress={() => setWhole(true)} style={styles.more}>
          <LocalisedText as="strong" style={[onPicture, styles.link]}>
            Show More
          </LocalisedText>
        </Press>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  card: { gap: 2 },
  title: { color: colour.secondaryText },
  none: { fontStyle: 'italic', color: colour.secondaryText },
  more: { alignSelf: 'flex-start', minHeight: 36, justifyContent: 'center', paddingRight: 16 },
  link: { color: colour.primary },
});
