/*
 * Shows toasts through the phone's alerts port. Only the message is used; duration, gravity and
 * offsets have no effect.
 */
import { phone } from '../../ports/phone.ts';

const show = (message: string): void => void phone.alerts.toast(message);

export const ToastAndroid = {
  SHORT: 0,
  LONG: 1,
  TOP: 0,
  BOTTOM: 1,
  CENTER: 2,
  show,
  showWithGravity: show,
  showWithGravityAndOffset: show,
};
