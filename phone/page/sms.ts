/*
 * Composes text messages by opening an `sms:` address, on phones only, as told by the user agent.
 * Each number is encoded by itself, so that the commas between them stay separators.
 */
import { t } from '../../design/translation.ts';
import type { Links } from '../ports/links.ts';
import type { Sms } from '../ports/sms.ts';

const isPhone = /Android|iPhone|Mobile/.test(navigator.userAgent);

export const createSms = (links: Links): Sms => ({
  isAvailable: async () => isPhone,
  async compose(numbers, text) {
    if (!isPhone) throw new Error(t('Text messages can be sent from a phone only.'));
    await links.open(`sms:${numbers.map(encodeURIComponent).join(',')}?body=${encodeURIComponent(text)}`);
  },
});
