/*
 * Shows alerts through the phone's alerts port and turns the index that it answers with back into
 * a callback. Index 1 calls the second button's `onPress`; a negative index calls `onDismiss`.
 */
import type { AlertButton, AlertOptions } from 'react-native';
import { phone } from '../../ports/phone.ts';

export const Alert = {
  alert(title: string, message?: string, buttons?: AlertButton[], options?: AlertOptions): void {
    const shown = buttons?.map(({ text, style }) => ({ text: text ?? 'OK', style }));
    phone.alerts.show(title, message, shown, { cancelable: options?.cancelable }).then((pressed) => {
      if (pressed < 0) options?.onDismiss?.();
      else buttons?.[pressed]?.onPress?.();
    });
  },
};
