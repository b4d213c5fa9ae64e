import { t } from '../../design/translation.ts';
import type { Alerts } from '../ports/alerts.ts';
import type { SignInDevice } from '../ports/signIn.ts';

const LOOK_EVERY_MS = 500;

/** Opens the sign-in service's window for the device and tells it when the user closes that. */
export function openSignInWindows(device: SignInDevice, alerts: Alerts): void {
  let opened: Window | null = null;
  device.on('open', async ({ url }) => {
    opened = openWindow(url);
    if (!opened) {
      const buttons = [{ text: t('Cancel'), style: 'cancel' as const }, { text: t('Continue') }];
      const answer = await alerts.show(t('Sign In'), t('Your sign-in opens in a window of its own.'), buttons);
      opened = answer === 1 ? openWindow(url) : null;
    }
    while (opened && !isLeft(opened)) await new Promise((resolve) => setTimeout(resolve, LOOK_EVERY_MS));
    await device.closed();
  });
  device.on('close', () => {
    opened?.close();
    opened = null;
  });
}

const openWindow = (url: string) => window.open(url, '_blank', 'popup,width=480,height=720');

/** Some services detach their window from this page. It then looks closed while the user still signs in. */
const isLeft = (opened: Window) => opened.closed && document.hasFocus();
