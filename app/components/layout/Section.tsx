import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Text } from '../../../design/Text.tsx';
import { onPicture } from '../../../design/theme.ts';
import { Tag } from './Tag.tsx';

interface Props {
  title: string;
  tags?: readonly string[];
  /** Buttons at the right of the heading. */
  end?: ReactNode;
  /** Space between the elements. */
  gap?: number;
  children: ReactNode;
}

/** A heading and its content. Leave a space of 28 between sections. */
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
