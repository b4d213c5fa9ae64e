import type { Alerts } from '../ports/alerts.ts';
import type { PermissionsPageSide } from '../ports/pageSide.ts';
import type { PermissionName } from '../ports/permissions.ts';

/** Asks the browser or the user what the device wants to know. */
export function answerPermissions(device: PermissionsPageSide, alerts: Alerts): void {
  device.on('ask', async ({ name, question }) => {
    const granted = question ? await askUser(alerts, question) : await askBrowser(name).catch(() => false);
    await device.answer(name, granted);
  });
}

async function askUser(alerts: Alerts, question: string): Promise<boolean> {
  return (await alerts.show(question, undefined, [{ text: "Don't Allow", style: 'cancel' }, { text: 'Allow' }])) === 1;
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
        // Only a refusal counts: a place that can't be found was allowed all the same.
        const failed = (error: GeolocationPositionError) => resolve(error.code !== error.PERMISSION_DENIED);
        navigator.geolocation.getCurrentPosition(() => resolve(true), failed, { timeout: 10_000 });
      });
    default:
      return true;
  }
}

/** Browsers ask when the microphone or camera is first opened. */
async function opens(wanted: MediaStreamConstraints): Promise<boolean> {
  const stream = await navigator.mediaDevices?.getUserMedia(wanted).catch(() => undefined);
  for (const track of stream?.getTracks() ?? []) track.stop();
  return Boolean(stream);
}
