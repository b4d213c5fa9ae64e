import { View, type ViewProps } from 'react-native';

interface Props extends ViewProps {
  colors: readonly string[];
  /** 180 runs from top to bottom, 90 from left to right. */
  angle?: number;
}

export function Gradient({ colors, angle = 180, style, ...rest }: Props) {
  const fill = { backgroundImage: `linear-gradient(${angle}deg, ${colors.join(', ')})` };
  return <View {...rest} style={[fill, style]} />;
}
