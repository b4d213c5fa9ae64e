import type { ViewStyle } from 'react-native';
import { isMotionReduced } from '../../../components/theme/reducedMotion.ts';

/** An entrance animation from the given style. */
export const moonrise = (from: ViewStyle): ViewStyle =>
  isMotionReduced()
    ? {}
    : ({
        animationDuration: '2000ms',
        animationTimingFunction: 'cubic-bezier(0.455, 0.03, 0.515, 0.955)',
        animationKeyframes: { from },
      } as ViewStyle);
