// Replaces the native screens of the navigators, which would need another package and all of react-native. Here a
// screen is a view that is hidden while another screen covers it.
import { Component } from 'react';
import { Animated, View, type ViewProps } from 'react-native';

interface Props extends ViewProps {
  /** Set by the stack: 0 while the screen is covered, animated during a transition. */
  active?: number;
  /** Set by the drawer. */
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
