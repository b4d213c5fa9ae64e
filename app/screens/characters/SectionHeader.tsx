import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { colour, space } from '../../../design/theme.ts';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';

interface Props {
  title: string;
  iconName?: IconName;
  /** Elements at the right. */
  children?: ReactNode;
}

export const SectionHeader = ({ title, iconName, children }: Props) => (
  <View style={styles.row}>
    {iconName ? <Icon name={iconName} size={20} color={colour.primary} /> : null}
    <LocalisedText as="heading" role="heading" aria-level={2} style={styles.title}>
      {title}
    </LocalisedText>
    {children}
  </View>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: space.s, minHeight: 44 },
  title: { flex: 1 },
});
