/*
 * A row that works as a checkbox, used for the attached items in Advanced and for the full list in
 * the agents dialog. It keeps no state: the caller passes isAttached and must update it after a
 * press.
 */
import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '../../../../design/Icon.tsx';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, radius, space } from '../../../../design/theme.ts';

interface Props {
  icon: IconName;
  /**
   * Shown on two lines at most, but the accessible label carries it in full.
   */
  name: string;
  isAttached: boolean;
  onPress: () => void;
}

/** A document or agent. A press attaches or detaches it. */
export const AttachRow = ({ icon, name, isAttached, onPress }: Props) => (
  <Press
    role="checkbox"
    aria-checked={isAttached}
    aria-label={name}
    onPress={onPress}
    style={[styles.row, isAttached && styles.attached]}
  >
    <Icon name={icon} size={20} color={isAttached ? colour.good : colour.muted} />
    <Text numberOfLines={2} style={styles.name}>
      {name}
    </Text>
  </Press>
);

/**
 * The border is 1.5 wide even when detached, only transparent. Attaching just colours it, so the
 * content of the row doesn't shift.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 52,
    paddingVertical: space.s,
    paddingHorizontal: space.l,
    borderRadius: radius.m,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colour.field,
  },
  attached: { borderColor: colour.good },
  name: { flex: 1 },
});
