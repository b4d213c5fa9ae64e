import { AccessibilityInfo } from 'react-native';

let reduced = false;

const update = (now: boolean) => {
  reduced = now;
};
AccessibilityInfo.isReduceMotionEnabled().then(update);
AccessibilityInfo.addEventListener('reduceMotionChanged', update);

/** Whether the device requests reduced motion. Then use no animations. */
export const isMotionReduced = () => reduced;
