import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, roomForText, space, textRow, textScale } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { useIsNarrow } from './useIsNarrow.ts';

interface Props {
  picture: ReactNode;
  title: string;
  /** Small text after the title, such as a date. */
  aside?: string;
  text?: string;
  /** Maximum lines for the title, and for the text. */
  lines?: number;
  /** Unread: shows a blue title with a mark, and white text. */
  isUnread?: boolean;
  /** Icon buttons or a status at the right. */
  children?: ReactNode;
  onPress?: () => void;
}

/** With large text, names rarely fit on one line. */
const isLarge = textScale > 1.3;

/** A row of a long list, without borders. */
export function ListRow({ picture, title, aside, text, lines = 1, isUnread, children, onPress }: Props) {
  const Box = onPress ? Press : View;
  const isNarrow = useIsNarrow();
  return (
    <View style={styles.row}>
      <Box style={styles.main} {...(onPress && { onPress })}>
        {picture}
        <View style={styles.words}>
          <View style={[styles.line, (isLarge || isNarrow) && styles.lines]}>
            {isUnread ? (
              <View role="img" aria-label={t('Unread')}>
                <Icon name="ph:radio-button-fill" size={18 * textScale} color={colour.primary} />
              </View>
            ) : null}
            <Text
              as="label"
              numberOfLines={isLarge || isNarrow ? 2 : lines}
              style={[styles.title, isUnread && styles.blue]}
            >
              {title}
            </Text>
            {aside ? (
              <Text as="small" numberOfLines={1} style={styles.aside}>
                {aside}
              </Text>
            ) : null}
          </View>
          {text ? (
            <Text as="note" numberOfLines={lines} style={isUnread && styles.white}>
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
  row: textRow,
  main: { ...roomForText(66), flexDirection: 'row', alignItems: 'center' },
  words: { flex: 1, gap: 1, marginLeft: space.m },
  line: { flexDirection: 'row', alignItems: 'center', columnGap: 6 },
  lines: { flexWrap: 'wrap' },
  title: { flexShrink: 1 },
  aside: { flexShrink: 0, marginLeft: 2 },
  blue: { color: colour.primary },
  white: { color: colour.text },
});
