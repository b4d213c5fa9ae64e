import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Press } from '../controls/Press.tsx';
import { Icon } from '../pictures/Icon.tsx';
import { Text } from '../text/Text.tsx';
import { useTranslation } from '../text/Translation.tsx';
import { colour, space, textScale } from '../theme/theme.ts';

interface Props {
  picture: ReactNode;
  title: string;
  /** Small print after the title: a date, a size. */
  aside?: string;
  text?: string;
  /** How many the title and the text may each take. */
  lines?: number;
  /** Not read yet: a blue title with a mark, white text. */
  fresh?: boolean;
  /** Icon buttons or a state at the end. */
  children?: ReactNode;
  onPress?: () => void;
}

/** So large that a name seldom fits on one line. */
const isLarge = textScale > 1.3;

/** A line of a long list. Rows have no box and no dividing line; the pictures keep them apart. */
export function ListRow({ picture, title, aside, text, lines = 1, fresh, children, onPress }: Props) {
  const { t } = useTranslation();
  const Box = onPress ? Press : View;
  return (
    <View style={styles.row}>
      <Box style={styles.main} {...(onPress && { onPress })}>
        {picture}
        <View style={styles.words}>
          <View style={styles.line}>
            {fresh ? (
              <View role="img" aria-label={t('Unread')}>
                <Icon name="ph:radio-button-fill" size={18 * textScale} color={colour.primary} />
              </View>
            ) : null}
            <Text as="label" numberOfLines={isLarge ? 2 : lines} style={[styles.title, fresh && styles.blue]}>
              {title}
            </Text>
            {aside ? (
              <Text as="small" numberOfLines={1} style={styles.aside}>
                {aside}
              </Text>
            ) : null}
          </View>
          {text ? (
            <Text as="note" numberOfLines={lines} style={fresh && styles.white}>
              {text}
            </Text>
          ) : null}
        </View>
      </Box>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center' },
  main: { flex: 1, flexDirection: 'row', alignItems: 'center' },
  words: { flex: 1, gap: 1, marginLeft: space.m },
  line: { flexDirection: 'row', flexWrap: isLarge ? 'wrap' : 'nowrap', alignItems: 'center', columnGap: 6 },
  title: { flexShrink: 1 },
  aside: { flexShrink: 0, marginLeft: 2 },
  blue: { color: colour.primary },
  white: { color: colour.text },
});
