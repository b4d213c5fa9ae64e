import { t } from '../../design/translation.ts';
import type { Alerts } from '../ports/alerts.ts';
import type { PermissionsPageSide } from '../ports/pageSide.ts';
import { ASKED_OF_USER, type PermissionName } from '../ports/permissions.ts';

const QUESTIONS: Record<(typeof ASKED_OF_USER)[number], string> = {
  calendar: 'Allow Veyra to read and change your calendar?',
  contacts: 'Allow Veyra to read your contacts?',
  mediaLibrary: 'Allow Veyra to save pictures to your albums?',
};

/** Asks the browser or the user what the device wants to know. */
export function answerPermissions(device: PermissionsPageSide, alerts: Alerts): void {
  device.on('ask', async ({ name }) => {
    const asked = ASKED_OF_USER.find((one) => one === name);
    const granted = asked ? await askUser(alerts, QUESTIONS[asked]) : await askBrowser(name).catch(() => false);
    await device.answer(name, granted);
  });
}

async function askUser(alerts: Alerts, question: string): Promise<boolean> {
  const buttons = [{ text: t("Don't Allow"), style: 'cancel' as const }, { text: t('Allow') }];
  return (await alerts.show(t(question), undefined, buttons, { cancelable: false })) === 1;
}

async function askBrowser(name: PermissionName): Promise<boolean> {
  switch (name) {
    case 'notifications':
      return 'Notification' in globalThis && (await Notification.requestPermission()) === 'granted';
    case 'microphone':
      return opens({ audio: true });
    case 'camera':
      return opens({ video: true });
    case 'location':
      return new Promise((resolve) => {
        if (!navigator.geolocation) return resolve(false);
        // Only a refusal counts. If the location can't be determined, the permission was still granted.
        const failed = (error: GeolocationPositionError) => resolve(error.code !== error.PERMISSION_DENIED);
        navigator.geolocation.getCurrentPosition(() => resolve(true), failed, { timeout: 10_000 });
      });
    default:
      return true;
  }
}

/**
 * The browser asks for permission when the microphone or camera is opened. A missing device doesn't count as a refusal.
 */
async function opens(wanted: MediaStreamConstraints): Promise<boolean> {
  try {
    const stream = await navigator.mediaDevices.getUserMedia(wanted);
    for (const track of stream.getTracks()) track.stop();
    return true;
  } catch (error) {
    return error instanceof DOMException && error.name === 'NotFoundError';
  }
}
