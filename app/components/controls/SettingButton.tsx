import { StyleSheet } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, type } from '../../../design/theme.ts';
import { LocalisedText } from '../text/LocalisedText.tsx';

interface Props {
  /** English label; it is translated here. */
  name: string;
  iconName: IconName;
  iconColor?: string;
  textColor?: string;
  action: () => void;
  /** Removes the line below. */
  borderNone?: boolean;
  disabled?: boolean;
}

/** An entry of a menu. */
export function SettingButton(props: Props) {
  const { name, iconName, iconColor = colour.text, textColor = colour.text, action, borderNone, disabled } = props;
  return (
    <Press role="menuitem" onPress={action} disabled={disabled} style={[styles.row, !borderNone && styles.line]}>
      <LocalisedText style={[styles.label, { color: textColor }]}>{name}</LocalisedText>
      <Icon name={iconName} size={20} color={iconColor} />
    </Press>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: 12, width: '100%', paddingVertical: 15 },
  line: { borderBottomWidth: 1, borderBottomColor: colour.menuLine },
  label: { ...type.note, flex: 1 },
});
