import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, radius, space, textScale } from '../../../design/theme.ts';
import { Menu } from '../overlays/Menu.tsx';
import { LocalisedText } from '../text/LocalisedText.tsx';

export interface MessageAction {
  icon: IconName;
  label: string;
  onPress: () => void;
  isDanger?: boolean;
}

interface Props {
  visible: boolean;
  /** Distance from the window's top. */
  top: number;
  actions: readonly MessageAction[];
  onClose: () => void;
}

/** The actions of one message. */
export const MessageMenu = ({ visible, top, actions, onClose }: Props) => (
  <Menu visible={visible} onClose={onClose} top={top} width={300}>
    <View style={styles.actions}>
      {actions.map(({ icon, label, onPress, isDanger }) => (
        <Press key={label} role="menuitem" onPress={onPress} style={styles.action}>
          <Icon name={icon} size={22} color={isDanger ? colour.danger : colour.text} />
          <LocalisedText as="small" boxed numberOfLines={2} style={[styles.label, isDanger && styles.danger]}>
            {label}
          </LocalisedText>
        </Press>
      ))}
    </View>
  </Menu>
);

const styles = StyleSheet.create({
  actions: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -space.s },
  action: {
    // With large text only three actions fit into a row.
    width: textScale > 1.1 ? '33.33%' : '25%',
    minWidth: 56,
    minHeight: 60,
    alignItems: 'center',
    gap: 6,
    paddingVertical: space.s,
    borderRadius: radius.m,
  },
  label: { textAlign: 'center', color: colour.text },
  danger: { color: colour.danger },
});
