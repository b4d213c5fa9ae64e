import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '../../../../design/Icon.tsx';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, space } from '../../../../design/theme.ts';

interface Props {
  children: string;
  icon?: IconName;
  danger?: boolean;
  onPress: () => void;
}

/** A small button inside a card. Several share a row equally. */
export const SmallButton = ({ children, icon, danger, onPress }: Props) => (
  <Press onPress={onPress} style={styles.button}>
    {icon ? <Icon name={icon} size={18} color={colour.primary} /> : null}
    <Text as="strong" boxed style={danger && styles.red}>
      {children}
    </Text>
  </Press>
);

const styles = StyleSheet.create({
  button: {
    flexGrow: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.s,
    minHeight: 44,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    backgroundColor: colour.raised,
  },
  red: { color: colour.error },
});
