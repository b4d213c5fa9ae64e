import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '../text/Text.tsx';
import { onPicture } from '../theme/theme.ts';
import { Tag } from './Tag.tsx';

interface Props {
  title: string;
  tags?: readonly string[];
  /** Buttons at the heading's right. */
  end?: ReactNode;
  /** Between its parts. */
  gap?: number;
  children: ReactNode;
}

/** A heading with what belongs to it. Sections stand 28 apart. */
export const Section = ({ title, tags, end, gap = 10, children }: Props) => (
  <View style={{ gap }}>
    <View style={styles.head}>
      <Text as="heading" role="heading" aria-level={2} style={[onPicture, styles.title]}>
        {title}
      </Text>
      {tags?.map((tag) => (
        <Tag key={tag}>{tag}</Tag>
      ))}
      {end}
    </View>
    {children}
  </View>
);

const styles = StyleSheet.create({
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  title: { flexGrow: 1, flexShrink: 1 },
});
