import { Switch as NativeSwitch } from 'react-native';
import { colour } from '../theme/theme.ts';

interface Props {
  value: boolean;
  onValueChange: (value: boolean) => void;
  /** For screen readers. */
  label: string;
  disabled?: boolean;
}

export const Switch = ({ value, onValueChange, label, disabled }: Props) => (
  <NativeSwitch
    value={value}
    onValueChange={onValueChange}
    disabled={disabled}
    aria-label={label}
    thumbColor={colour.text}
    trackColor={{ false: colour.border, true: colour.primary }}
    style={[{ height: 24, width: 46 }, disabled && { opacity: 0.3 }]}
  />
);
