import { AccessibilityInfo } from 'react-native';

let reduced = false;

const learn = (now: boolean) => {
  reduced = now;
};
AccessibilityInfo.isReduceMotionEnabled().then(learn);
AccessibilityInfo.addEventListener('reduceMotionChanged', learn);

/** Whether the phone asks for less motion: then everything appears at once. */
export const isMotionReduced = () => reduced;
