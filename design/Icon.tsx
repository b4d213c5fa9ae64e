import { IconDrawing } from './IconDrawing.web.tsx';
import { colour } from './theme.ts';

/** Phosphor ('ph:trash', 'ph:trash-fill'), Material ('ic:round-book') or Material Design Icons ('mdi:chess-king'). */
export type IconName = `${'ph' | 'ic' | 'mdi'}:${string}`;

interface Props {
  name: IconName;
  size?: number;
  color?: string;
}

/** An icon. Screen readers ignore it, so the button around it needs a label. */
export const Icon = ({ name, size = 24, color = colour.text }: Props) => (
  <IconDrawing name={name} size={size} color={color} />
);
