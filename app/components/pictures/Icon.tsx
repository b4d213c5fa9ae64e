import { colour } from '../theme/theme.ts';
import { Drawing } from './Drawing.web.tsx';

/** Phosphor ('ph:trash', 'ph:trash-fill'), Material ('ic:round-book') or Material Design Icons ('mdi:chess-king'). */
export type IconName = `${'ph' | 'ic' | 'mdi'}:${string}`;

interface Props {
  name: IconName;
  size?: number;
  color?: string;
}

/** A glyph by name. It says nothing to screen readers: the button or text around it does. */
export const Icon = ({ name, size = 24, color = colour.text }: Props) => (
  <Drawing name={name} size={size} color={color} />
);
