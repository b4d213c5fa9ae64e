import type { StyleProp, ViewStyle } from 'react-native';
import { IconButton } from './IconButton.tsx';
import { colour } from './theme.ts';

interface Props {
  label?: string;
  style?: StyleProp<ViewStyle>;
  onPress(): void;
}

/** Closes a dialog, sheet or notice. */
export const CloseButton = ({ label = 'Close', style, onPress }: Props) => (
  <IconButton icon="ph:x" label={label} size={18} touchMargin={4} onPress={onPress} style={[small, style]} />
);

const small: ViewStyle = { width: 36, height: 36, backgroundColor: colour.raised };
