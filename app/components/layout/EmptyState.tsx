import { StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';

interface Props {
  icon: IconName;
  /** One sentence. */
  children: string;
  action?: { label: string; onPress: () => void };
  /** It stands for a whole screen, which has no other heading. */
  isScreen?: boolean;
}

/** Shown instead of an empty list or screen. */
export const EmptyState = ({ icon, children, action, isScreen }: Props) => (
  <View style={styles.space}>
    <Icon name={icon} size={48} color={colour.muted} />
    <Text {...(isScreen && { role: 'heading', 'aria-level': 1 })} style={styles.sentence}>
      {children}
    </Text>
    {action ? <Button onPress={action.onPress}>{action.label}</Button> : null}
  </View>
);

const styles = StyleSheet.create({
  space: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: space.l, padding: space.xxl },
  sentence: { textAlign: 'center', color: colour.secondaryText, maxWidth: 300 },
});
