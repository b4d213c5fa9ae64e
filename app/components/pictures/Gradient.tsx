import { View, type ViewProps } from 'react-native';

interface Props extends ViewProps {
  colors: readonly string[];
  /** In degrees: 180 is from top to bottom, 90 from left to right. */
  angle?: number;
}

export function Gradient({ colors, angle = 180, style, ...rest }: Props) {
  const fill = { backgroundImage: `linear-gradient(${angle}deg, ${colors.join(', ')})` };
  return <View {...rest} style={[fill, style]} />;
}
