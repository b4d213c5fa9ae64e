import { t } from '../../design/translation.ts';
import type { Alerts } from '../ports/alerts.ts';

interface Options {
  /** Media types or extensions; everything when empty. */
  accept: string;
  multiple?: boolean;
  /** Opens a phone's camera instead of its files. */
  camera?: boolean;
}

/** The browser's own picker; none when it was closed. */
export async function chooseFiles(alerts: Alerts, { accept, multiple = false, camera }: Options): Promise<File[]> {
  // Browsers open the file picker only shortly after a touch.
  if (navigator.userActivation && !navigator.userActivation.isActive) {
    const buttons = [{ text: t('Cancel'), style: 'cancel' as const }, { text: t('Choose') }];
    if ((await alerts.show(t('Choose a File'), undefined, buttons, { cancelable: true })) !== 1) return [];
  }
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple });
  if (camera) input.setAttribute('capture', 'environment');
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  });
}
