// The navigators' way to a phone's native screens costs a package and all of react-native with it. Here a screen is a
// view, hidden while others cover it.
import { Component } from 'react';
import { Animated, View, type ViewProps } from 'react-native';

interface Props extends ViewProps {
  /** Of the stack: 0 while covered, animated while another screen moves over it. */
  active?: number;
  /** Of the drawer. */
  visible?: boolean;
}

class Layer extends Component<Props> {
  override render() {
    const { active, visible = active !== 0, style, children, pointerEvents } = this.props;
    return (
      <View pointerEvents={pointerEvents} style={[style, { display: visible ? 'flex' : 'none' }]}>
        {children}
      </View>
    );
  }
}

export const MaybeScreen = Animated.createAnimatedComponent(Layer);
export const MaybeScreenContainer = ({ style, onLayout, children }: ViewProps) => (
  <View style={style} onLayout={onLayout}>
    {children}
  </View>
);
